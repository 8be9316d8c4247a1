/*
 * Runs the phone shell in a browser page whose Capacitor bridge and auth client are fakes that
 * write what they are asked into one list on the window. The tests play both sides: they start a
 * sign-in through window.WF and answer for the phone by calling the app-link listener that the
 * bridge was given. They compare that list in order, and it is lost once a finished sign-in moves
 * to another page.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/** The page inside a phone app whose bridge notes what it is asked for. */
async function onPhone(answers: Record<string, unknown> = {}): Promise<Page> {
  const page = await workbench(backend)
  await page.evaluate(async (given) => {
    const calls: string[] = []
    const Capacitor = {
      isNativePlatform: () => true,
      getPlatform: () => 'android',
      // Without a "login" answer the plugin counts as missing, so the sign-in falls through to the
      // browser.
      isPluginAvailable: (plugin: string) => plugin !== 'SocialLogin' || 'login' in given,
      nativePromise: async (plugin: string, method: string, options: { url?: string }) => {
        calls.push([plugin, method, options.url].filter(Boolean).join(' '))
        // The message must contain "cancel": googleSignIn looks for that word to tell a person's
        // refusal from a failure.
        if (given[method] instanceof Error || given[method] === 'cancel') throw new Error('The user cancelled')
        return given[method]
      },
      addListener: (_plugin: string, _event: string, open: unknown) => Object.assign(window, { open }),
    }
    const auth = {
      signInWithOAuth: async ({ options }: any) => ({ data: { url: `provider?back=${options.redirectTo}` } }),
      // push returns the new length, which is never 0, so each of these answers {} and the caller
      // finds no error.
      signInWithIdToken: async ({ token }: any) => calls.push(`token ${token}`) && {},
      exchangeCodeForSession: async (code: string) => calls.push(`code ${code}`) && {},
      setSession: async ({ access_token }: any) => calls.push(`session ${access_token}`) && {},
    }
    // The bridge must be in place before the load, because phone-shell reads window.Capacitor just
    // once, while its module is evaluated.
    Object.assign(window, { Capacitor, calls, WRENFOLD_CONFIG: { PHONE_APP_SCHEME: 'test.wrenfold' } })
    await load('/src/shell/app-shell.ts')
    Object.assign(window.WF, { supa: { auth } })
  }, answers)
  return page
}

const signIn = (page: Page) => page.evaluate(() => window.WF.nativeGoogleSignIn?.('#console'))
const comeBack = (page: Page, url: string) => page.evaluate((address) => (window as any).open({ url: address }), url)
/** What was asked for so far; read before the page is left. */
const calls = (page: Page) => page.evaluate(() => (window as any).calls as string[])

test('on the web there is no phone and no sign-in of its own', async () => {
  const page = await workbench(backend)
  const found = await page.evaluate(() =>
    load('/src/shell/app-shell.ts').then(() => [window.WF.native, 'nativeGoogleSignIn' in window.WF]),
  )
  expect(found).toEqual([{ is: false, platform: 'web' }, false])
})

test('a sign-in goes through the phone’s browser and comes back once', async () => {
  const page = await onPhone()
  // The folder of this path, /bench/, is kept when the sign-in starts and is where it must end.
  await page.evaluate(() => history.replaceState(null, '', '/bench/worker-login.html'))
  // Nothing is pending yet, so the start counts as 0 and lies far beyond the 15 minutes: both
  // links close the browser and do nothing more.
  await comeBack(page, 'test.wrenfold://login-callback?code=forged')
  await comeBack(page, 'test.wrenfold://login-callback#access_token=forged')
  await signIn(page)
  // A link without "login-callback" is dropped before anything else, so it neither closes the
  // browser nor uses up the pending sign-in.
  await comeBack(page, 'test.wrenfold://elsewhere?code=forged')
  expect(await calls(page)).toEqual([
    'Browser close',
    'Browser close',
    'Browser open provider?back=test.wrenfold://login-callback',
  ])
  // The list goes with the page, so it is copied on leaving into the tab's storage, joined by
  // commas.
  await page.evaluate(() =>
    window.addEventListener('pagehide', () => sessionStorage.setItem('calls', String((window as any).calls))),
  )
  await comeBack(page, 'test.wrenfold://login-callback?code=real')
  await page.waitForURL('**/bench/')
  expect(await page.evaluate(() => sessionStorage.getItem('calls'))).toMatch(/Browser close,code real$/)
})

test('a phone with a sign-in of its own needs no browser', async () => {
  const page = await onPhone({ login: { result: { authentication: { idToken: 'abc' } } } })
  // A bare hash changes the address without loading a page, so the list can still be read
  // afterwards.
  await signIn(page)
  expect(await calls(page)).toEqual(['SocialLogin initialize', 'SocialLogin login', 'token abc'])
  expect(new URL(page.url()).hash).toBe('#console')
})

test('who cancels is left in peace', async () => {
  const page = await onPhone({ login: 'cancel' })
  await signIn(page)
  // No "Browser open" follows, as it would after any other error.
  expect(await calls(page)).toEqual(['SocialLogin initialize', 'SocialLogin login'])
})
