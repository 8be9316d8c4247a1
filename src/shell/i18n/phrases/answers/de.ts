import type { Phrases } from '../../phrasebook'

export const phrases: Phrases = {
  // Help
  "My crew didn't get the invite, or can't sign in": 'Mein Team hat keine Einladung bekommen oder kommt nicht hinein',
  'Crews rarely read e-mail. After you add someone, send the invitation from the crew screen':
    'Auf der Baustelle liest kaum jemand E-Mails. Schicken Sie die Einladung nach dem Hinzufügen auf der Seite „Team“',
  'as a text from your own phone': 'als SMS von Ihrem eigenen Handy',
  'Still locked out? They must sign in with': 'Klappt es immer noch nicht? Anmelden müssen sie sich mit',
  'exactly the e-mail address you invited': 'genau der E-Mail-Adresse, die Sie eingeladen haben',
  '. Another address makes another account.': '. Eine andere Adresse ergibt ein anderes Konto.',
  "A worker's pay shows $0, or their hours are missing": 'Bei jemandem steht $0 Lohn, oder es fehlen Stunden',
  "They signed in with another address than the one you invited, so their login isn't connected to the crew record that holds the hours.":
    'Die Person hat sich mit einer anderen Adresse angemeldet als der eingeladenen. Darum gehört ihre Anmeldung nicht zu dem Eintrag im Team, an dem die Stunden hängen.',
  'The crew roster marks everybody who': 'Die Liste auf der Seite „Team“ zeigt, wer',
  "hasn't connected": 'noch nicht verbunden ist',
  '. Invite them again at the address they use.':
    '. Laden Sie die Person noch einmal ein, an die Adresse, die sie benutzt.',
  'Tax is wrong — no PST, or 0% on the invoice': 'Die Steuer stimmt nicht: keine PST oder 0 % auf der Rechnung',
  'Set your': 'Geben Sie',
  'province in Settings': 'Ihre Provinz in den Einstellungen an',
  '. Until then no provincial rate is charged; afterwards new invoices split federal and provincial tax on their own.':
    '. Bis dahin wird kein Satz der Provinz berechnet; danach weisen neue Rechnungen die Steuern von Bund und Provinz von selbst getrennt aus.',
  "Invoices you already made don't change: a sent invoice is a record.":
    'Vorhandene Rechnungen ändern sich nicht: Eine gesendete Rechnung ist ein Beleg.',
  'I want crew on payroll who will never use the app': 'Ich will Leute abrechnen, die die App nie benutzen',
  'Add them in the crew roster as': 'Wählen Sie auf der Seite „Team“',
  'crew members without the app': '„Person hinzufügen (ohne App)“',
  '. They are on your books and in pay runs without an e-mail address or a login, and you log their hours.':
    '. Sie steht dann ohne E-Mail-Adresse und Anmeldung in Ihren Büchern und in der Lohnabrechnung, und Sie tragen ihre Stunden ein.',
  'How do I let customers pay an invoice online?': 'Wie können Kunden eine Rechnung online bezahlen?',
  'Connect payouts in Settings.': 'Verbinden Sie Stripe in den Einstellungen.',
  "Your invoices then carry a pay-now link, and the money goes to your account. Until then the link simply isn't there.":
    'Ihre Rechnungen haben dann einen Link zum Bezahlen, und das Geld geht auf Ihr Konto. Bis dahin gibt es den Link nicht.',
  'Cancelling, refunds, or getting my data out': 'Kündigung, Erstattung oder meine Daten mitnehmen',
  ': how to export, what happens to your data, and how to delete your account.':
    ': wie Sie exportieren, was mit Ihren Daten geschieht und wie Sie Ihr Konto löschen.',
}
