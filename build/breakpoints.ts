/**
 * Widths at which a page changes stand in pixels where the styles are written, and reach the browser as so many times the text's
 * size: with larger text less fits beside each other, as in a narrower window.
 */
export const breakpoints = {
  postcssPlugin: 'breakpoints',
  AtRule: {
    media(rule: { params: string }) {
      const params = rule.params.replace(/([\d.]+)px/g, (_, pixels) => `${Number(pixels) / 16}em`)
      if (params !== rule.params) rule.params = params
    },
  },
}
