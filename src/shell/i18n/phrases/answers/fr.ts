/*
 * Supplies the French wording of the help answers on invitations, missing pay, tax, staff without
 * the app, online payment and leaving. The English text is the lookup key and the French is the
 * value. Many sentences are cut into pieces that are looked up separately, so neighbouring entries
 * must still read as one sentence when the page shows them in a row. It holds data only: a changed
 * English text needs its key changed here and in the tables of the other languages.
 */
import type { Phrases } from '../../phrasebook'

/**
 * Keys and values have no blanks at their ends, because a text is trimmed before lookup and the
 * page's own blanks stay around the new wording. Pieces that begin with a full stop or comma
 * finish the piece before them. Grammar crosses the cuts: "Set your" gives just "Indiquez", and
 * "votre" moves into the next piece; "Elle figure" is feminine singular because the piece before
 * it ends in "une personne". That quoted phrase tells readers what to choose, so it has to match
 * the wording they find on the crew page.
 */
export const phrases: Phrases = {
  // Help
  "My crew didn't get the invite, or can't sign in":
    'Mon équipe n’a pas reçu l’invitation ou n’arrive pas à se connecter',
  'Crews rarely read e-mail. After you add someone, send the invitation from the crew screen':
    'Sur les chantiers, on lit peu ses e-mails. Après avoir ajouté quelqu’un, envoyez l’invitation depuis la page « Équipe »',
  'as a text from your own phone': 'par SMS, de votre propre téléphone',
  'Still locked out? They must sign in with': 'Toujours bloqués ? Ils doivent se connecter avec',
  'exactly the e-mail address you invited': 'exactement l’adresse e-mail que vous avez invitée',
  '. Another address makes another account.': '. Une autre adresse crée un autre compte.',
  "A worker's pay shows $0, or their hours are missing": 'La paie de quelqu’un affiche $0, ou ses heures manquent',
  "They signed in with another address than the one you invited, so their login isn't connected to the crew record that holds the hours.":
    'La personne s’est connectée avec une autre adresse que celle invitée : son accès n’est pas relié à la fiche d’équipe qui porte les heures.',
  'The crew roster marks everybody who': 'La liste de la page « Équipe » signale ceux qui',
  "hasn't connected": 'ne sont pas encore reliés',
  '. Invite them again at the address they use.': '. Réinvitez-les à l’adresse qu’ils utilisent.',
  'Tax is wrong — no PST, or 0% on the invoice': 'La taxe est fausse : pas de TVP, ou 0 % sur la facture',
  'Set your': 'Indiquez',
  'province in Settings': 'votre province dans les Réglages',
  '. Until then no provincial rate is charged; afterwards new invoices split federal and provincial tax on their own.':
    '. D’ici là, aucun taux provincial n’est appliqué ; ensuite, les nouvelles factures séparent d’elles-mêmes la taxe fédérale et la provinciale.',
  "Invoices you already made don't change: a sent invoice is a record.":
    'Les factures déjà faites ne changent pas : une facture envoyée fait foi.',
  'I want crew on payroll who will never use the app': 'Je veux payer des gens qui n’utiliseront jamais l’application',
  'Add them in the crew roster as': 'À la page « Équipe », choisissez',
  'crew members without the app': '« Ajouter une personne (sans application) »',
  '. They are on your books and in pay runs without an e-mail address or a login, and you log their hours.':
    '. Elle figure dans vos comptes et dans la paie sans e-mail ni accès, et vous notez ses heures.',
  'How do I let customers pay an invoice online?': 'Comment mes clients peuvent-ils payer une facture en ligne ?',
  'Connect payouts in Settings.': 'Connectez Stripe dans les Réglages.',
  "Your invoices then carry a pay-now link, and the money goes to your account. Until then the link simply isn't there.":
    'Vos factures portent alors un lien de paiement, et l’argent va sur votre compte. D’ici là, le lien n’apparaît pas.',
  'Cancelling, refunds, or getting my data out': 'Résiliation, remboursement ou récupération de mes données',
  ': how to export, what happens to your data, and how to delete your account.':
    ', y compris l’export, le sort de vos données et la suppression de votre compte.',
}
