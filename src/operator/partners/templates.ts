/** Texts for all partners that stay true, so that they can be sent again. */
export const TEMPLATES = {
  earn: {
    subject: 'How your Wrenfold partner commission works',
    text: `How you earn with Wrenfold, in one place:

• You get a share of what every business you refer pays us, every month, for as long as it stays subscribed.
• Your share grows with your active clients: 10% from the first one (Deckhand), 20% from 3 (Navigator), 30% from 6 (Captain), 40% from 10 (Admiral).
• Monthly and yearly plans both count, on what the business was really charged.
• Recruit other partners, and you also get 5% of what their clients pay, and 3% of what the clients of their recruits pay.
• When a payment is refunded or charged back, the commission on it goes back, too.
• From 10 active clients on you can apply to run a book of clients from an agent console of your own, and you keep your commission.
• Before we can pay you we need to know who you are: the identity check on your dashboard takes a few minutes.

The sales kit on your dashboard has texts and pictures to use. Please don't quote numbers of customers: they change, and we can't stand behind old ones.

Questions? Just reply here.`,
  },
  site: {
    subject: "What's new on the Wrenfold site",
    text: `A short tour of the Wrenfold website, for when you tell people about it:

• Every trade has a page of its own: plumbing, mechanical, general contractors, cleaning, landscaping, home care, security and delivery. Send people the one that speaks their language.
• The whole site is there in French, too.
• Homeowners can post a job, and businesses on Wrenfold hear of it.
• Wrenfold installs on any phone straight from the browser; the site shows how.
• We have gone over every figure about money: taxes, totals and payments agree to the cent, on screen and on paper.
• The pages work with a keyboard, with large text and with a screen reader.

Have a look around, and reply here if something is missing that your clients ask for.`,
  },
}
