import { publish } from '../../core/namespace'

declare module '../../core/namespace' {
  interface Namespace {
    startHomeownerReferrals?: typeof startHomeownerReferrals
  }
}

function startHomeownerReferrals(): void {}

publish({ startHomeownerReferrals })
