/*
 * Runs handlingOf over one table of requests, each row giving method, address, whether it is a
 * page, and the expected handling.
 */
import { expect, test } from 'vitest'
import { handlingOf } from './requests'

const APP = 'https://wrenfold.test/app/'
const LIVE = ['https://streets.test/', 'https://wrenfold.test/translate']

test.each([
  ['GET', '/app/worker.html?goto=view-pay', true, 'page'],
  ['GET', '/app/assets/worker-3f2a.js', false, 'file'],
  ['POST', '/app/worker.html', true, 'leave'],
  ['GET', '/rest/v1/time_entries?select=*', false, 'leave'],
  ['GET', '/outbox', true, 'leave'],
  ['GET', 'https://abc.hosted.test/storage/v1/object/sign/project-docs/a.jpg', false, 'leave'],
  ['GET', 'https://streets.test/api/?q=12%20Main', false, 'leave'],
  ['GET', '/translate?q=Clock%20in', false, 'leave'],
  ['GET', 'https://places.test/v1/routing?mode=drive', false, 'foreign'],
  ['GET', 'chrome-extension://abc/script.js', false, 'leave'],
])('%s %s', (method, address, isPage, handling) => {
  expect(handlingOf({ method, url: new URL(address, APP).href, isPage }, APP, LIVE)).toBe(handling)
})
