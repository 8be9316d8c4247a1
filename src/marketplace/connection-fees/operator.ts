import { publish } from '../../core/namespace'

declare module '../../core/namespace' {
  interface Namespace {
    startConnectionFees?: typeof startConnectionFees
  }
}

function startConnectionFees(): void {}

publish({ startConnectionFees })
