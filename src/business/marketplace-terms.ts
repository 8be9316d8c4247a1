/** What a business agrees to before homeowners can choose it. The version of the terms is published with the price list. */
export const MARKETPLACE_TERMS = {
  en: [
    'The marketplace does one thing: it connects your business with homeowners who asked for work to be done.',
    'You price the job, do the work and stand behind it. Wrenfold is no party to your contract with the homeowner, and guarantees neither the job, nor the homeowner, nor that you will be chosen.',
    'Wrenfold does not vet, certify or approve your business, and nothing that it shows a homeowner says otherwise.',
    'There is no connection fee today: the fee schedule stands at zero and is switched off. Any fee that comes later is announced with its amount before it can apply, and you must accept it first.',
    'You choose the work you take and the places you travel to. Only what you have declared is matched, and an empty list means no matches, never all of them.',
    'You can withdraw at any time in Settings. Homeowners can then no longer choose your business; connections already made stay on record.',
    'What you keep in your books stays yours: your jobs, hours, costs, customers and margins are never published, nor shown to another contractor.',
    'We record the version of these terms and the date on which you accept them.',
  ],
  fr: [
    'Le marché fait une seule chose : il met votre entreprise en relation avec des propriétaires qui ont demandé des travaux.',
    "Vous fixez le prix, faites les travaux et en répondez. Wrenfold n'est pas partie à votre contrat avec le propriétaire et ne garantit ni les travaux, ni le propriétaire, ni que vous serez choisi.",
    "Wrenfold n'évalue, ne certifie et n'approuve pas votre entreprise, et rien de ce qui est montré à un propriétaire ne dit le contraire.",
    "Il n'y a aujourd'hui aucuns frais de mise en relation : le barème est à zéro et désactivé. Tous frais futurs seront annoncés avec leur montant avant de pouvoir s'appliquer, et vous devrez d'abord les accepter.",
    'Vous choisissez les travaux que vous prenez et les endroits où vous vous déplacez. Seul ce que vous avez déclaré est jumelé, et une liste vide signifie aucune demande, jamais toutes.',
    'Vous pouvez vous retirer à tout moment dans les réglages. Les mises en relation déjà faites restent au dossier.',
    'Ce que vous tenez dans vos livres reste à vous : vos chantiers, heures, coûts, clients et marges ne sont jamais publiés ni montrés à un autre entrepreneur.',
    'Nous consignons la version de ces conditions et la date à laquelle vous les acceptez.',
  ],
}

/**
 * Takes the place of the fourth of the eight English paragraphs, the one that says there is no
 * connection fee. `with(3, …)` counts from zero, so a paragraph added or removed ahead of that one
 * would leave the "no fee" text standing and overwrite a neighbour; the index has to move along
 * with it. The last sentence repeats the promise about later fees because the paragraph that held
 * it is gone. `with` gives back a copy, so the shared list keeps its own wording, while for
 * `isFree` callers get the shared list itself and must not change it.
 */
const WITH_FEES =
  'The connection fee for each size of job is the one in the published price list. Any other fee that comes later is announced with its amount before it can apply, and you must accept it first.'

/** The same once the price list has amounts. */
export const termsToday = (isFree: boolean) => (isFree ? MARKETPLACE_TERMS.en : MARKETPLACE_TERMS.en.with(3, WITH_FEES))
