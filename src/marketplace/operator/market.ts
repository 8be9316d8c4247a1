import { publish } from '../../core/namespace'

declare module '../../core/namespace' {
  interface Namespace {
    startMarketAdmin?: typeof startMarketAdmin
  }
}

function startMarketAdmin(): void {}

publish({ startMarketAdmin })
