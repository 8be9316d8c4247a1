/** How the one link of a mail to a customer looks: mail programs know no stylesheet. */
export const BUTTON =
  'display:inline-block;padding:10px 18px;border-radius:6px;background:#00695c;color:#fff;text-decoration:none'
