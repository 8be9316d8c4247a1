import type { Configuration } from '../../core/client'
import { tab } from '../../core/memory'
import { packageFor } from './package-for'

declare module '../../core/client' {
  interface Configuration {
    /** Which package a host name runs: "clean.example=services, build.example=trade". */
    PACKAGE_HOSTS?: string
  }
}

const KEY = 'wf_pkg'

/** The package that this page runs, decided once. One that the address names stays for the later pages of the tab. */
export const PACKAGE = choose()

function choose(): string {
  const { PACKAGE_HOSTS: hosts }: Configuration = window.WRENFOLD_CONFIG ?? {}
  const asked = new URLSearchParams(window.location.search).get('package')
  const chosen = packageFor({ asked, kept: tab.recall(KEY), host: window.location.hostname, hosts })
  if (asked === chosen) tab.keep(KEY, chosen)
  return chosen
}
