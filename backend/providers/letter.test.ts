/*
 * Checks how a page's markup turns into a letter and into plain text. The early tests compare
 * results for small mails; the later ones feed in up to a megabyte of dots or unclosed tags and
 * limit the time, so a pattern that starts to backtrack too far fails here.
 */
import { expect, test } from 'vitest'
import { asText, letterFrom } from './letter'

const head = { name: 'Holt', logo: null, colour: '#007168', contact: { address: false as const }, business: true }

test('the link with a paragraph to itself becomes the button, and programs without markup get every address', () => {
  const mail = `<html><head><style>p { color: red }</style></head><body><p>Hi <b>Dana</b>, see <a href="https://firm.test/faq">the FAQ</a>.</p>
    <p><a class="x" href="https://firm.test/pay?t=1&amp;x=2">Pay now</a></p><p>Bye</p></body></html>`
  // The letter comes in three parts: what stands before the link's paragraph, the button in its
  // place, and what follows.
  const { text } = letterFrom(mail, head)
  expect(text.map(String)).toEqual([
    expect.stringMatching(/^<p>Hi .*the FAQ<\/a>\.<\/p>\s*$/),
    expect.stringMatching(/class="button" href="https:\/\/firm\.test\/pay\?t=1&amp;x=2".*>Pay now</),
    '<p>Bye</p>',
  ])
  // Here &amp; is decoded, as no program will do that later, and the style rules are gone with
  // their element.
  expect(asText(mail)).toBe(
    'Hi Dana, see the FAQ: https://firm.test/faq.\n\nPay now: https://firm.test/pay?t=1&x=2\n\nBye',
  )
})

test('an address that is written out gets a button, one that words lead to does not', () => {
  // Neither link below stands in a paragraph, so its words alone decide: "firm.test/app" reads as
  // an address, "Map" doesn't.
  const button = (text: string) => letterFrom(text, head).text.map(String).join('').includes('class="button"')
  expect(button('<ol><li>Open <a href="https://firm.test/app/?invite=1">firm.test/app</a></li></ol>')).toBe(true)
  expect(button('<table><tr><td><a href="https://maps.test/?at=1">Map</a></td></tr></table>')).toBe(false)
})

test('a text can’t hide what stands around it', () => {
  const text =
    '<p>Hi</p><STYLE>tfoot { display: none }</STYLE><link rel="stylesheet" href="https://evil.test/x.css"><style>tfoot'
  expect(letterFrom(text, head).text.join('')).not.toMatch(/<(style|link)/i)
})

test('a link whose words are full of dots holds nobody up', () => {
  const started = performance.now()
  letterFrom(`<a href="https://firm.test">${'.'.repeat(200_000)} x</a>`, head)
  expect(performance.now() - started).toBeLessThan(2000)
})

test.each(['<', '<a ', '<a href="', '<a x>', '<p><a href="http://x">', '<style ', '<body>', '&nbsp;', '</p> '])(
  'a megabyte of %s holds nobody up',
  (tag) => {
    // repeat drops the fraction: a tag of 9 characters comes 111,111 times.
    const text = tag.repeat(1_000_000 / tag.length)
    const started = performance.now()
    asText(text)
    letterFrom(text, head)
    expect(performance.now() - started).toBeLessThan(5000)
  },
)
