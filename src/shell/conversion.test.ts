/*
 * Checks which advertising tags are loaded and what they are told, each time with a backend of its
 * own configuration. Requests to other origins are noted in outside and answered with an empty
 * script, so no real tag runs and the events stay readable in dataLayer.
 */
import { expect, test } from 'vitest'
import { backendForTest } from '../../tests/backend'
import { openPage } from '../../tests/browser'
import type {} from './conversion'

/**
 * Opens /terms first, so that the interception is in place before the app loads. Two accounts are
 * then created in one tab, which should count as one.
 */
async function signUp(environment: Record<string, string>) {
  const backend = await backendForTest(environment)
  const page = await openPage(backend, '/terms', { expectedErrors: /status of 400/ })
  const outside: string[] = []
  await page.route(
    (url) => url.origin !== backend.url,
    (route) => {
      outside.push(route.request().url())
      return route.fulfill({ contentType: 'text/javascript', body: '' })
    },
  )
  await page.goto(`${backend.url}/app/`)
  for (const email of ['one@new.test', 'two@new.test']) {
    await page.getByRole('link', { name: 'Create an account' }).click()
    await page.getByLabel('Province (').selectOption('ON')
    await page.getByLabel('Email').fill(email)
    await page.getByLabel('Password', { exact: true }).fill('green-pipes')
    await page.getByLabel(/I agree/).check()
    await page.getByRole('button', { name: 'Create account' }).click()
    await page.getByText('Account created').waitFor()
    await page.getByRole('link', { name: 'Sign in', exact: true }).click()
  }
  const events = await page.evaluate(() =>
    (window.dataLayer ?? []).map((entry) => [...(entry as unknown[])]).filter(([kind]) => kind === 'event'),
  )
  return { outside, events, status: await page.evaluate(() => window.WF.conversionStatus!()) }
}

test('a new account is counted once a tab, by the tags that are configured', async () => {
  const measured = await signUp({
    GA4_ID: 'G-ABC1234567',
    GOOGLE_ADS_ID: 'AW-12345678901',
    GOOGLE_ADS_LABEL: 'abc_123',
  })
  expect(measured.events).toEqual([
    ['event', 'sign_up', { method: 'email' }],
    ['event', 'conversion', { send_to: 'AW-12345678901/abc_123' }],
  ])
  // One script serves both Google tags, since the Ads id is only passed to gtag as a further
  // config.
  expect(measured.outside).toEqual(['https://www.googletagmanager.com/gtag/js?id=G-ABC1234567'])
  const silent = await signUp({})
  // alreadyFired is true even without tags, because trackSignup keeps its mark before it calls
  // them.
  expect(silent).toEqual({
    outside: [],
    events: [],
    status: { ga4: false, googleAds: false, metaPixel: false, alreadyFired: true },
  })
})

test('who comes by a link from a mail isn’t measured: the tags would report the address with the secret in it', async () => {
  const backend = await backendForTest({ GA4_ID: 'G-ABC1234567', META_PIXEL_ID: '123' })
  const page = await openPage(backend, '/terms')
  const outside: string[] = []
  await page.route(
    (url) => url.origin !== backend.url,
    (route) => {
      outside.push(new URL(route.request().url()).pathname)
      return route.fulfill({ contentType: 'text/javascript', body: '' })
    },
  )
  // The plain address has to come last: outside is not emptied between rounds, so a request in an
  // earlier one would spoil those after it.
  for (const address of ['?invite=00000000-0000-4000-8000-000000000000&proof=secret', '#access_token=secret', '']) {
    await page.goto(`${backend.url}/app/${address}`)
    await page.reload()
    await page.getByLabel('Email').waitFor()
    expect(outside.length > 0).toBe(address === '')
  }
})
