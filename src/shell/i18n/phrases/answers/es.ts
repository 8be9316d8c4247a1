/*
 * Supplies the Spanish wording for a set of help answers about crew invitations, missing hours,
 * sales tax, payroll, online payment and account data. Each entry is keyed by the English text
 * itself rather than by an identifier, so changing even a comma or a leading space in a key makes
 * it a different entry. The module is plain data with no logic, and its single import is
 * type-only, so it is erased at build time and leaves no runtime dependency.
 */
import type { Phrases } from '../../phrasebook'

/**
 * Several sentences are cut into consecutive fragments, so translate them as a group and keep
 * their order. For example, 'Set your', 'province in Settings' and '. Until then…' join as
 * "Indica" + "tu provincia en Ajustes" + ". Hasta entonces…"; the possessive moves into the middle
 * piece because Spanish reads better there. Fragments that begin with a period or colon carry the
 * punctuation closing the piece before them, so dropping it would run two sentences together.
 */
export const phrases: Phrases = {
  // Help
  "My crew didn't get the invite, or can't sign in": 'Mi cuadrilla no recibió la invitación o no puede entrar',
  'Crews rarely read e-mail. After you add someone, send the invitation from the crew screen':
    'En obra casi nadie lee el correo. Después de agregar a alguien, manda la invitación desde la página «Equipo»',
  'as a text from your own phone': 'por SMS desde tu propio teléfono',
  'Still locked out? They must sign in with': '¿Siguen sin poder entrar? Tienen que usar',
  'exactly the e-mail address you invited': 'exactamente el correo al que los invitaste',
  '. Another address makes another account.': '. Otro correo crea otra cuenta.',
  "A worker's pay shows $0, or their hours are missing": 'El pago de un trabajador sale en $0, o faltan sus horas',
  "They signed in with another address than the one you invited, so their login isn't connected to the crew record that holds the hours.":
    'Entró con otro correo que el invitado, así que su acceso no está unido a la ficha del equipo donde están las horas.',
  'The crew roster marks everybody who': 'La lista de «Equipo» marca a quien',
  "hasn't connected": 'todavía no se ha conectado',
  '. Invite them again at the address they use.': '. Invítalo de nuevo al correo que usa.',
  'Tax is wrong — no PST, or 0% on the invoice': 'El impuesto está mal: sin PST, o 0 % en la factura',
  'Set your': 'Indica',
  'province in Settings': 'tu provincia en Ajustes',
  '. Until then no provincial rate is charged; afterwards new invoices split federal and provincial tax on their own.':
    '. Hasta entonces no se cobra la tasa provincial; después, las facturas nuevas separan solas el impuesto federal y el provincial.',
  "Invoices you already made don't change: a sent invoice is a record.":
    'Las facturas ya hechas no cambian: una factura enviada es un comprobante.',
  'I want crew on payroll who will never use the app': 'Quiero en nómina a gente que nunca usará la app',
  'Add them in the crew roster as': 'En la página «Equipo», elige',
  'crew members without the app': '«Agregar persona (sin app)»',
  '. They are on your books and in pay runs without an e-mail address or a login, and you log their hours.':
    '. Queda en tus libros y en la nómina sin correo ni acceso, y tú anotas sus horas.',
  'How do I let customers pay an invoice online?': '¿Cómo pueden los clientes pagar una factura en línea?',
  'Connect payouts in Settings.': 'Conecta Stripe en Ajustes.',
  "Your invoices then carry a pay-now link, and the money goes to your account. Until then the link simply isn't there.":
    'Tus facturas llevan entonces un enlace de pago, y el dinero va a tu cuenta. Hasta entonces el enlace no aparece.',
  'Cancelling, refunds, or getting my data out': 'Cancelar, reembolsos o llevarme mis datos',
  ': how to export, what happens to your data, and how to delete your account.':
    ': cómo exportar, qué pasa con tus datos y cómo eliminar tu cuenta.',
}
