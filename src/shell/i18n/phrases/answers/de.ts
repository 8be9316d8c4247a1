/*
 * Supplies German for texts of the office application, from help and invoices to warehouse,
 * marketplace and settings. The table holds no logic: a phrasebook built from it finds plain
 * entries by their exact English and turns those with a value into patterns, trying the ones with
 * the most fixed text first. The order of entries therefore matters only between patterns of equal
 * length, and the headings inside are just for the reader. Some entries are pieces of one
 * sentence, such as those beginning with a point or a bracket, and their German has to read on
 * across the pieces in the English order.
 */
import type { Phrases } from '../../phrasebook'

/**
 * A key must match the English to the letter; otherwise the lookup finds nothing. In "# price
 * increase{1} vs your history" the "{1}" only takes the English plural ending, so German drops it
 * and chooses by the first figure: 1 gives "1 Preis ist höher als früher", 3 gives "3 Preise sind
 * höher als früher". Two figures can't change places, because each "#" is numbered as it comes. A
 * key with one word beside "{0}", such as "Use {0}", is tried for labels only, whereas "Packed:
 * {0}" holds for other texts too, since its colon counts as well.
 */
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

  // Estimates and invoices, and how they reach a customer
  'Add a price to this change order before you can bill it.':
    'Der Nachtrag braucht einen Preis, bevor Sie ihn abrechnen können.',
  'Create a draft invoice for change order "{0}" — {1}?': 'Rechnungsentwurf für den Nachtrag „{0}“ über {1} erstellen?',
  'extra work': 'Mehrarbeit',
  '{0} Editing changes your copy; the share link stays the same. {1}':
    '{0} – Sie ändern Ihre Fassung, der Link für den Kunden bleibt gleich. {1}',
  'Continue?': 'Weiter?',
  'This estimate has no amount to bill a deposit on.':
    'Das Angebot hat keinen Betrag, von dem eine Anzahlung berechnet werden könnte.',
  "You've already billed {0} of the {1} total — nothing left to deposit. Convert the estimate to bill the balance.":
    'Von {1} sind schon {0} abgerechnet, für eine Anzahlung bleibt nichts. Wandeln Sie das Angebot in eine Rechnung um, um den Rest abzurechnen.',
  '# total.': 'Gesamt #.',
  '# left.': 'Offen #.',
  'Bill a percentage now; the rest stays on the estimate for later.':
    'Berechnen Sie jetzt einen Anteil; der Rest bleibt für später auf dem Angebot.',
  'up to #': 'bis #',
  'The estimate stays open; convert it later to bill the balance ({0} left).':
    'Das Angebot bleibt offen. Wandeln Sie es später um, um den Rest abzurechnen (noch {0}).',
  "That's more than the # left on this estimate.": 'Das ist mehr als die #, die auf diesem Angebot noch offen sind.',
  'Not in your item catalog yet: pick an item from the list, or add this one there.':
    'Steht noch nicht in Ihrem Katalog: Wählen Sie einen Artikel aus der Liste oder legen Sie diesen dort an.',
  'Remove photo #': 'Foto # entfernen',
  'An estimate shows at most # photos.': 'Ein Angebot zeigt höchstens # Fotos.',
  'Adding photos…': 'Fotos werden hinzugefügt…',
  '{0} could not be read as a photo.': '{0} lässt sich nicht als Foto lesen.',
  "These aren't in your item catalog: {0}. Add them under Items first, then quote them here.":
    'Nicht in Ihrem Katalog: {0}. Legen Sie das erst unter „Artikel“ an, dann können Sie es anbieten.',
  'Your item catalog could not be read, so nothing was saved. Check your connection, then press Save again.':
    'Ihr Katalog konnte nicht gelesen werden, darum wurde nichts gespeichert. Prüfen Sie die Verbindung und drücken Sie noch einmal „Speichern“.',
  'Thanks for the opportunity to quote.': 'Vielen Dank für Ihre Anfrage.',
  'Option name': 'Name der Option',
  'Follow-up emailed to {0} ✓': 'Nachfrage an {0} gesendet ✓',
  '{0} Which customer email should this follow-up go to?':
    '{0} – an welche E-Mail-Adresse des Kunden soll die Nachfrage gehen?',
  "the customer's link could not be saved. Check your connection, then try again.":
    'der Link für den Kunden wurde nicht gespeichert. Prüfen Sie die Verbindung und versuchen Sie es noch einmal.',
  '# pending has no email': '# offenes ohne E-Mail-Adresse',
  '# pending have no email': '# offene ohne E-Mail-Adresse',
  '# overdue has no email on file': '# säumiger ohne E-Mail-Adresse',
  '# overdue have no email on file': '# säumige ohne E-Mail-Adresse',
  'Email a follow-up to # pending estimate customer?': 'Bei # Kunden mit offenem Angebot nachfragen?',
  'Email a follow-up to # pending estimate customers?': 'Bei # Kunden mit offenem Angebot nachfragen?',
  '✓ Sent # follow-up.': '✓ # Nachfrage gesendet.',
  '✓ Sent # follow-ups.': '✓ # Nachfragen gesendet.',
  "✓ Sent # follow-up · # couldn't send.": '✓ # Nachfrage gesendet, # nicht.',
  "✓ Sent # follow-ups · # couldn't send.": '✓ # Nachfragen gesendet, # nicht.',
  'chose {0}': 'gewählt: {0}',
  'Deposit / progress already billed — subtracted when you convert to the balance invoice':
    'Schon berechnete Anzahlungen und Abschläge. Sie werden in der Schlussrechnung abgezogen.',
  'This estimate has multiple options — pick the scope to send to the crew.':
    'Das Angebot hat mehrere Optionen. Wählen Sie, welche das Team ausführen soll.',
  'Work order created from {0} ✓ {1}': 'Arbeitsauftrag aus {0} erstellt ✓ {1}',
  'The crew of its job sees it now.': 'Das Team des Auftrags sieht ihn jetzt.',
  'Nobody of the crew sees it: it has no job.': 'Vom Team sieht ihn niemand, denn er gehört zu keinem Auftrag.',
  'Review it in the office Work Orders queue.': 'Prüfen Sie ihn im Büro unter „Arbeitsaufträge“.',
  'No job yet — only the office sees it': 'Noch kein Auftrag – nur das Büro sieht ihn',
  '{0} It is removed and will not be reimbursed.': '{0} – der Beleg wird gelöscht und nicht erstattet.',
  'Editing — change fields and click Update (leave receipt blank to keep the current one).':
    'Ändern Sie die Felder und speichern Sie. Ohne neuen Beleg bleibt der jetzige.',
  'Copied — review the figures and click Add expense to save it as a new expense dated today.':
    'Kopiert. Prüfen Sie die Beträge und drücken Sie „Ausgabe speichern“: Es wird eine neue Ausgabe von heute.',
  'submitted from the field — approve to count it': 'vom Team eingereicht – zählt, sobald Sie ihn freigeben',
  'Choose a client.': 'Wählen Sie einen Kunden.',
  'The receipt could not be moved: {0}': 'Der Beleg wurde nicht übernommen: {0}',
  'Your own taxes': 'Ihre eigenen Steuern',
  'Paid, unpaid and overdue invoices': 'Bezahlte, offene und überfällige Rechnungen',
  'Remove file': 'Datei entfernen',
  'Homeowner-referred job (code {0}). If this invoice is paid online through Wrenfold, a connection fee applies at the published amounts{1} and is itemised on your payment record. No fee for offline payments.':
    'Von einem Hausbesitzer vermittelt (Code {0}). Wird diese Rechnung online über Wrenfold bezahlt, fällt die veröffentlichte Vermittlungsgebühr an{1} und steht auf Ihrem Zahlungsnachweis. Bei anderen Zahlungen keine Gebühr.',
  '— $0 today —': '(heute $0)',
  'The price of this visit is billed, so this invoice comes on top.':
    'Der Preis dieses Einsatzes ist abgerechnet, diese Rechnung kommt also hinzu.',
  'This invoice counts to the price of the visit.': 'Diese Rechnung zählt zum Preis des Einsatzes.',
  'This invoice comes on top of the contract.': 'Diese Rechnung kommt zum Vertrag hinzu.',
  'A part of the contract is billed by a draw: open the project, then Draws & closeout.':
    'Einen Teil des Vertrags rechnen Sie als Abschlag ab: Projekt öffnen, dann „Abschläge und Abschluss“.',
  'New item — will be added to your catalog: {0}. Tap Save again to confirm.':
    'Neuer Artikel, kommt in Ihren Katalog: {0}. Zum Bestätigen noch einmal „Speichern“ drücken.',
  'New items — will be added to your catalog: {0}. Tap Save again to confirm.':
    'Neue Artikel, kommen in Ihren Katalog: {0}. Zum Bestätigen noch einmal „Speichern“ drücken.',
  'An invoice holds # files. Left out: {0}.': 'Eine Rechnung fasst # Dateien. Nicht dabei: {0}.',
  '{0} could not be stored, so the invoice was saved without. To add it, edit the invoice and choose it again.':
    '{0} wurde nicht gespeichert, die Rechnung schon. Um die Datei hinzuzufügen, bearbeiten Sie die Rechnung und wählen sie neu.',
  '# paid in full': '# ganz bezahlt',
  'invoice {0} for {1}': 'Rechnung {0} für {1}',
  'the invoice without a number': 'die Rechnung ohne Nummer',
  'the invoice without a number for {0}': 'die Rechnung ohne Nummer für {0}',
  'Charge / Pay link': 'Kassieren / Zahlungslink',
  'Text invoice': 'Rechnung per SMS',
  'Text reminder': 'Mahnung per SMS',
  'Delete the {0} payment on {1}?': 'Die Zahlung über {0} zu {1} löschen?',
  'The books of its day are locked, so it stays there, and {0} is taken off today.':
    'Die Bücher dieses Tages sind gesperrt. Sie bleibt darum stehen, und {0} werden heute abgezogen.',
  'The {0} that went back to the card goes with it, and the invoice balance goes back up by {1}.':
    'Die {0}, die auf die Karte zurückgingen, entfallen mit, und offen sind wieder {1} mehr.',
  'The invoice balance goes down by that amount.': 'Auf der Rechnung ist dann entsprechend weniger offen.',
  'The invoice balance goes back up by that amount.': 'Auf der Rechnung ist dann entsprechend mehr offen.',
  'Ask nobody for what went back on {0}?': 'Die Rückzahlung zu {0} von niemandem verlangen?',
  'The invoice keeps its figures, because its books are locked. The refund has taken its taxes off your reports already.':
    'Die Rechnung behält ihre Beträge, weil ihre Bücher gesperrt sind. Die Steuern der Rückzahlung sind in Ihren Berichten schon abgezogen.',
  "Couldn't save that: {0}": 'Nicht gespeichert: {0}',
  'Editing it here changes your copy — it may no longer match the invoice they received. Its status and any recorded payments are kept.':
    'Sie ändern hier Ihre Fassung, die dann vielleicht nicht mehr der Rechnung beim Kunden entspricht. Stand und gebuchte Zahlungen bleiben.',
  'Editing changes your copy — its status and recorded payments are kept.':
    'Sie ändern Ihre Fassung. Stand und gebuchte Zahlungen bleiben.',
  'Mark the invoice as sent first — then you can text it.':
    'Kennzeichnen Sie die Rechnung erst als gesendet, dann können Sie sie per SMS schicken.',
  "Text messaging isn't switched on yet. It turns on once carrier (Twilio) setup is finished. For now, email the invoice or copy the share link.":
    'SMS sind noch nicht eingeschaltet. Das geschieht, sobald der Anbieter (Twilio) eingerichtet ist. Schicken Sie die Rechnung bis dahin per E-Mail oder kopieren Sie den Link.',
  "Couldn't send the text: {0} If carrier setup isn't finished yet, this starts working once it is.":
    'Die SMS wurde nicht gesendet: {0} Ist der Anbieter noch nicht eingerichtet, klappt es, sobald er es ist.',
  'unknown error': 'unbekannter Fehler.',
  '✓ Text sent to {0}.': '✓ SMS an {0} gesendet.',
  '{0} was texted automatically to {1} — {2} has a phone number on file and opted in to texts.':
    '{0} ging von selbst per SMS an {1}: {2} hat eine Nummer hinterlegt und ist einverstanden.',
  'This invoice': 'Diese Rechnung',
  'the customer': 'der Kunde',
  'Text a payment reminder': 'Mahnung per SMS',
  'Text this invoice': 'Diese Rechnung per SMS',
  "We'll text your customer a secure link to view invoice {0}. Only text customers who've agreed to receive texts from you.":
    'Ihr Kunde bekommt per SMS einen sicheren Link zur Rechnung {0}. Schreiben Sie nur Kunden, die damit einverstanden sind.',
  "We'll text your customer a secure link to view & pay invoice {0}. Only text customers who've agreed to receive texts from you.":
    'Ihr Kunde bekommt per SMS einen sicheren Link, um die Rechnung {0} zu sehen und zu bezahlen. Schreiben Sie nur Kunden, die damit einverstanden sind.',
  '— only if they agreed to receive texts; reply STOP opts out': '– nur mit Einverständnis; mit STOP endet es',
  'GST only (PST-exempt, e.g. labor in some provinces)': 'Nur GST (ohne PST, z. B. Arbeitszeit in manchen Provinzen)',
  'Add “{0}” to catalog': '„{0}“ in den Katalog aufnehmen',
  'Saved to your master item list and added to this line — nothing else on the invoice changes.':
    'Kommt in Ihren Katalog und in diese Zeile. Sonst ändert sich auf der Rechnung nichts.',
  'Default rate ({0})': 'Üblicher Preis ({0})',
  "Couldn't save the item: {0}": 'Der Artikel wurde nicht gespeichert: {0}',

  // Lists, customers and items
  'Deposit invoice {0} for {1} created': 'Anzahlungsrechnung {0} über {1} erstellt',
  'review & send it from Invoices.': 'unter „Rechnungen“ prüfen und senden.',
  'Nothing was saved: this invoice has been deleted, or you may not change it.':
    'Nichts gespeichert: Die Rechnung ist inzwischen gelöscht, oder Sie dürfen sie nicht ändern.',
  'Nothing was saved: this estimate has been deleted, or you may not change it.':
    'Nichts gespeichert: Das Angebot ist inzwischen gelöscht, oder Sie dürfen es nicht ändern.',
  'The last invoice is still being saved. One moment, then go on with the next.':
    'Die vorige Rechnung wird noch gespeichert. Einen Moment, dann geht es mit der nächsten weiter.',
  'The last estimate is still being saved. One moment, then go on with the next.':
    'Das vorige Angebot wird noch gespeichert. Einen Moment, dann geht es mit dem nächsten weiter.',
  '# total': 'gesamt #',
  '# already billed': '# schon abgerechnet',
  '# left': 'noch #',
  'Your {0} could not be loaded.': 'Nicht geladen: {0}.',
  'More {0} could not be loaded: {1}': 'Weitere nicht geladen ({0}): {1}',
  'Your {0} could not be exported: {1}': 'Nicht exportiert ({0}): {1}',
  'Show more {0}': 'Mehr anzeigen ({0})',
  'This {0} could not be opened: {1}': 'Nicht geöffnet ({0}): {1}',
  invoices: 'Rechnungen',
  estimates: 'Angebote',
  expenses: 'Ausgaben',
  'change orders': 'Nachträge',
  connections: 'Kontakte',
  'cost requests': 'Kostenanträge',
  'daily logs': 'Tagesberichte',
  briefings: 'Kurzunterweisungen',
  assessments: 'Gefahrenchecks',
  deliveries: 'Lieferungen',
  documents: 'Dokumente',
  'job margins': 'Margen der Aufträge',
  jobs: 'Aufträge',
  messages: 'Nachrichten',
  'movements to review': 'zu prüfende Bewegungen',
  payments: 'Zahlungen',
  'purchase orders': 'Bestellungen',
  'quote requests': 'Anfragen',
  'recurring invoices': 'wiederkehrende Rechnungen',
  'sales receipts': 'Verkaufsbelege',
  tasks: 'Aufgaben',
  tools: 'Werkzeuge',
  'work orders': 'Arbeitsaufträge',
  workers: 'Mitarbeiter',
  clients: 'Kunden',
  customers: 'Kunden',
  items: 'Artikel',
  invoice: 'Rechnung',
  estimate: 'Angebot',
  expense: 'Ausgabe',
  customer: 'Kunde',
  item: 'Artikel',
  'recurring invoice': 'wiederkehrende Rechnung',
  'company profile': 'Firmenprofil',
  answer: 'Antwort',
  branding: 'Erscheinungsbild',
  change: 'Änderung',
  choice: 'Auswahl',
  code: 'Code',
  document: 'Dokument',
  industry: 'Branche',
  invitation: 'Einladung',
  list: 'Liste',
  message: 'Nachricht',
  receipt: 'Beleg',
  reply: 'Antwort',
  request: 'Anfrage',
  settings: 'Einstellungen',
  'Edit customer': 'Kunden bearbeiten',
  'Update customer': 'Kunden speichern',
  'Edit item': 'Artikel bearbeiten',
  'Update item': 'Artikel speichern',
  'Editing — change fields and click Update.': 'Ändern Sie die Felder und speichern Sie.',
  'Nothing yet — click “+ Add new”.': 'Noch nichts da. Drücken Sie „+ Neu“.',
  'Choose a client above.': 'Wählen Sie oben einen Kunden.',
  '“{0}” goes from your {1}. Documents that name it stay as they are.':
    '„{0}“ verschwindet aus Ihrer Liste ({1}). Dokumente, in denen der Name steht, bleiben unverändert.',
  "note: some advanced fields aren't stored yet (finish database setup to capture them all)":
    'einige weitere Felder werden noch nicht gespeichert (erst die Datenbank fertig einrichten)',
  'Too many unknown columns — please finish the database setup.':
    'Zu viele unbekannte Spalten. Richten Sie die Datenbank fertig ein.',
  'Actions for {0}': 'Aktionen für {0}',
  'Some of these hours or materials have been billed, changed or deleted meanwhile, so no invoice was created. The lists are up to date now: check them, then press the button again.':
    'Ein Teil der Stunden oder des Materials wurde inzwischen abgerechnet, geändert oder gelöscht, darum ist keine Rechnung entstanden. Die Listen sind jetzt aktuell: Prüfen Sie sie und drücken Sie noch einmal.',
  'Rates or taxes have changed meanwhile, so no invoice was created. What is selected comes to what you see here now: check it, then press the button again.':
    'Sätze oder Steuern haben sich inzwischen geändert, darum ist keine Rechnung entstanden. Der jetzige Betrag steht hier: Prüfen Sie ihn und drücken Sie noch einmal.',
  'No bill rate for: {0}. Set their bill rate in Worker details, a default labor markup in Settings, or a charge‑out rate above.':
    'Ohne Verrechnungssatz: {0}. Tragen Sie ihn bei der Person ein, einen Aufschlag auf Löhne in den Einstellungen oder oben einen Satz für alle.',
  'Back to hours': 'Zurück zu den Stunden',
  'written: (No project)': '(Ohne Projekt)',
  'written: (No customer)': '(Ohne Kunden)',
  '@ {0}/hr (auto)': 'zu {0}/Std. (von selbst)',
  '@ {0}/hr': 'zu {0}/Std.',
  'Component item name': 'Name des Bestandteils',
  'Refused: it has no name.': 'Abgelehnt: ohne Namen.',
  'Its {0} “{1}” is no number and was left out.': '{0} „{1}“ ist keine Zahl und wurde ausgelassen.',
  "Couldn't read the file.": 'Die Datei ließ sich nicht lesen.',
  'The CSV needs a header row plus at least one item.': 'Die CSV braucht eine Kopfzeile und mindestens einen Artikel.',
  "CSV must have a 'Name' column.": 'Die CSV braucht eine Spalte „Name“.',
  'No valid item rows found in the CSV.': 'In der CSV stehen keine brauchbaren Artikel.',
  'Import # item(s)? Items with a matching name are updated; new names are added.':
    '# Artikel importieren? Gleiche Namen werden aktualisiert, neue kommen hinzu.',
  'Import complete ✓ {0}': 'Import fertig ✓ {0}',
  'Import complete': 'Import fertig',
  '# added': '# neu',
  '# updated': '# aktualisiert',
  '# failed': '# abgelehnt',
  'The import stopped half-way': 'Der Import brach auf halbem Weg ab',
  "Not all items were saved: {0} Import the same file again then: what is there already isn't added twice.":
    'Nicht alle Artikel wurden gespeichert: {0} Importieren Sie dann dieselbe Datei noch einmal: Was schon da ist, kommt nicht doppelt.',
  Markup: 'Aufschlag',
  '· margin {0}% · profit {1}': '· Marge {0}% · Gewinn {1}',
  'Download the catalog as CSV': 'Katalog als CSV herunterladen',
  'Bulk import / update from a CSV': 'Viele auf einmal aus einer CSV importieren oder aktualisieren',
  'Warehouse stock on hand': 'Bestand im Lager',
  'Click to edit price': 'Preis ändern',
  'Click to deactivate': 'Deaktivieren',
  'Click to activate': 'Aktivieren',
  'Added ✓': 'Hinzugefügt ✓',

  // What the backend refuses an office
  "You don't have the right to do this for that business.": 'Für diesen Betrieb dürfen Sie das nicht.',
  'A search can have 200 characters at most.': 'Eine Suche fasst höchstens 200 Zeichen.',
  'Somebody decided this already. The list shows what still waits.':
    'Darüber hat schon jemand entschieden. Die Liste zeigt, was noch wartet.',
  '{0} has only {1} of it.{2}': '{0}: nur noch {1} davon da.{2}',
  "This material isn't in your catalogue any more. Reload the page and try again.":
    'Dieses Material steht nicht mehr in Ihrem Katalog. Laden Sie die Seite neu und versuchen Sie es noch einmal.',
  'Choose one of your jobs.': 'Wählen Sie einen Ihrer Aufträge.',
  'Add at least one item.': 'Fügen Sie mindestens einen Artikel hinzu.',
  'Every item needs a material of yours and a quantity.': 'Jede Zeile braucht ein Material von Ihnen und eine Menge.',
  'Somebody moved some while you counted: count it again.':
    'Während Sie zählten, wurde etwas bewegt: Zählen Sie noch einmal.',
  "This setting can't be changed here.": 'Diese Einstellung lässt sich hier nicht ändern.',
  'Only who manages the business can change where its customers pay.':
    'Wo Ihre Kunden bezahlen, ändert nur, wer den Betrieb leitet.',
  'Your request link already exists. Reload the page to see it.':
    'Ihren Link für Anfragen gibt es schon. Laden Sie die Seite neu, dann steht er hier.',
  'The books are locked up to {d}. Choose a later date, or ask the owner to lift the lock in Settings.':
    'Die Bücher sind bis {d} gesperrt. Wählen Sie einen späteren Tag, oder bitten Sie den Inhaber, die Sperre in den Einstellungen aufzuheben.',
  'This customer already has an account link. Reload the page to see it.':
    'Dieser Kunde hat schon einen Link zu seinem Konto. Laden Sie die Seite neu, dann steht er hier.',
  'Only who manages the business can change where its customers pay. Keep the payment link from Settings, or leave it empty.':
    'Wo Ihre Kunden bezahlen, ändert nur, wer den Betrieb leitet. Lassen Sie den Zahlungslink aus den Einstellungen stehen, oder lassen Sie das Feld leer.',
  'There is an invoice {0} already. Enter another number.':
    'Die Rechnung {0} gibt es schon. Geben Sie eine andere Nummer ein.',
  'There is an estimate {0} already. Enter another number.':
    'Das Angebot {0} gibt es schon. Geben Sie eine andere Nummer ein.',
  'Another payment was recorded for this invoice meanwhile, and # is left to pay. If this one came in as well, cancel and enter it once more.':
    'Für diese Rechnung wurde inzwischen eine andere Zahlung gebucht, offen sind noch #. Kam diese auch herein, brechen Sie ab und geben sie noch einmal ein.',
  'This payment no longer exists.': 'Diese Zahlung gibt es nicht mehr.',
  'The card provider told of this, so it stays with its payment.':
    'Das hat der Kartenanbieter gemeldet, darum bleibt es bei seiner Zahlung.',
  'Of this payment # went back to the card, so that much came in at least.':
    'Von dieser Zahlung gingen # auf die Karte zurück, so viel kam also mindestens herein.',
  'Another payment was recorded for this invoice meanwhile. Cancel, and look at the list again before you correct it.':
    'Für diese Rechnung wurde inzwischen eine andere Zahlung gebucht. Brechen Sie ab und sehen Sie die Liste an, bevor Sie berichtigen.',
  'Enter an amount between 0 and the invoice total.': 'Geben Sie einen Betrag zwischen 0 und der Rechnungssumme ein.',
  'This comes to # by now, so nothing was written. Look at it again.':
    'Das macht inzwischen #, darum wurde nichts geschrieben. Sehen Sie es noch einmal an.',
  'The customer has opened the payment page of this invoice and may be paying right now. Delete it tomorrow.':
    'Der Kunde hat die Zahlungsseite dieser Rechnung geöffnet und bezahlt vielleicht gerade. Löschen Sie sie morgen.',
  'This estimate has already been converted. Reload the page to see it.':
    'Dieses Angebot ist schon umgewandelt. Laden Sie die Seite neu, dann sehen Sie es.',
  'This estimate has already been converted to invoice {0}. Reload the page to see it.':
    'Dieses Angebot ist schon in die Rechnung {0} umgewandelt. Laden Sie die Seite neu, dann sehen Sie es.',
  'The options of this estimate have changed meanwhile. Reload the page, then try again.':
    'Die Optionen dieses Angebots haben sich inzwischen geändert. Laden Sie die Seite neu und versuchen Sie es noch einmal.',
  'The customer has chosen another option meanwhile. Reload the page, then try again.':
    'Der Kunde hat inzwischen eine andere Option gewählt. Laden Sie die Seite neu und versuchen Sie es noch einmal.',
  'The deposits come to #, which is more than the # of this option. Correct or delete one of their invoices first.':
    'Die Anzahlungen machen #, mehr als die # dieser Option. Berichtigen oder löschen Sie erst eine ihrer Rechnungen.',
  'This estimate has been billed in full. Convert it to an invoice to close it.':
    'Dieses Angebot ist ganz abgerechnet. Wandeln Sie es in eine Rechnung um, um es abzuschließen.',
  'This change order no longer exists.': 'Diesen Nachtrag gibt es nicht mehr.',
  'This change order has already been billed on invoice {0}. Reload the page to see it.':
    'Dieser Nachtrag ist schon auf der Rechnung {0} abgerechnet. Laden Sie die Seite neu, dann sehen Sie es.',
  'Enter a name for this kind of work.': 'Geben Sie dieser Art von Arbeit einen Namen.',
  'Choose the trade that this kind of work belongs to.': 'Wählen Sie das Gewerk, zu dem diese Arbeit gehört.',
  'This request no longer exists. Reload the page to see which are left.':
    'Diese Anfrage gibt es nicht mehr. Laden Sie die Seite neu, dann sehen Sie die übrigen.',
  "The homeowner's contact is locked until the connection fee is settled.":
    'Die Kontaktdaten des Hausbesitzers sehen Sie, sobald die Vermittlungsgebühr bezahlt ist.',
  'This request has already been opened as the job "{0}".': 'Aus dieser Anfrage ist schon der Auftrag „{0}“ geworden.',
  "The chosen crew member doesn't work for this business.": 'Die gewählte Person arbeitet nicht für diesen Betrieb.',
  "This person doesn't work for the business.": 'Diese Person arbeitet nicht für den Betrieb.',
  'This work is still referenced by what the crew has reported of it.':
    'Zu dieser Arbeit gehören noch Berichte des Teams.',
  'This deposit was taken off invoice {0}. Delete that one first.':
    'Diese Anzahlung ist auf der Rechnung {0} abgezogen. Löschen Sie erst die.',
  'What this invoice asked for is {0} by now, so it stays void.':
    'Was diese Rechnung verlangte, ist inzwischen anders geregelt ({0}). Sie bleibt darum storniert.',
  'Several visits, plans or work orders share the price of this estimate. Without it they would be billed again, so it stays.':
    'Mehrere Einsätze, Pläne oder Arbeitsaufträge teilen sich den Preis dieses Angebots. Ohne es würden sie noch einmal abgerechnet, darum bleibt es.',
  'This change order is agreed, so its price stands. Raise another one for the difference.':
    'Dieser Nachtrag ist vereinbart, sein Preis steht also fest. Schreiben Sie für den Unterschied einen weiteren.',
  'This change order is {0} already. Reload the page to see it.':
    'Dieser Nachtrag ist schon erledigt ({0}). Laden Sie die Seite neu, dann sehen Sie ihn.',
  'This project no longer exists.': 'Dieses Projekt gibt es nicht mehr.',
  'Nothing new to bill — raise the progress % or contract value first.':
    'Nichts Neues abzurechnen. Erhöhen Sie erst den Fortschritt in % oder die Vertragssumme.',
  "A recorded payment can't be rewritten. Void it and record the right one.":
    'Eine gebuchte Zahlung lässt sich nicht umschreiben. Stornieren Sie sie und buchen Sie die richtige.',
  'Only the worker can say that this payment went back. Reload the page to see their answer.':
    'Dass diese Zahlung zurückging, kann nur der Mitarbeiter sagen. Laden Sie die Seite neu, dann sehen Sie die Antwort.',
  'The period ends before it begins.': 'Der Zeitraum endet, bevor er beginnt.',
  'What is owed for these drives has changed meanwhile. Look at it again.':
    'Was für diese Fahrten geschuldet ist, hat sich inzwischen geändert. Sehen Sie es noch einmal an.',
  'What is owed for these receipts has changed meanwhile. Look at it again.':
    'Was für diese Belege geschuldet ist, hat sich inzwischen geändert. Sehen Sie es noch einmal an.',
  "Enter the person's full name.": 'Geben Sie den vollen Namen ein.',
  'Somebody else in the office has to change your own pay.': 'Ihren eigenen Lohn muss jemand anderes im Büro ändern.',
  "A salary can't be negative.": 'Ein Gehalt kann nicht negativ sein.',
  'Choose how often this person is paid from the list.': 'Wählen Sie aus der Liste, wie oft diese Person bezahlt wird.',
  "These two people don't work for the same business.": 'Diese beiden arbeiten nicht für denselben Betrieb.',
  'this is a day of a project, and all that is done of it is billed. Raise its progress % first.':
    'das ist ein Tag eines Projekts, und alles Erledigte ist abgerechnet. Erhöhen Sie erst den Fortschritt in %.',
  'this visit has been deleted.': 'dieser Einsatz wurde gelöscht.',
  'this visit is on invoice {0} already. Reload the page to see it.':
    'dieser Einsatz steht schon auf der Rechnung {0}. Laden Sie die Seite neu, dann sehen Sie es.',
  'you may only look at it here, or it is gone.': 'Sie dürfen es hier nur ansehen, oder es ist nicht mehr da.',
  'somebody else has moved this item meanwhile.': 'jemand anderes hat das Stück inzwischen bewegt.',
  'This callback has been finished meanwhile.': 'Diese Nacharbeit ist inzwischen erledigt.',
  'This callback no longer exists.': 'Diese Nacharbeit gibt es nicht mehr.',
  'This callback has already been invoiced.': 'Diese Nacharbeit ist schon abgerechnet.',
  'This callback is covered by now: there is no charge.':
    'Diese Nacharbeit ist inzwischen abgedeckt: Sie kostet nichts.',
  'Enter an amount greater than zero.': 'Geben Sie einen Betrag über null ein.',
  '{0} is archived. Restore them in Team first.': '{0} ist archiviert. Holen Sie die Person erst unter „Team“ zurück.',
  '{0} is on shift already.': '{0} ist schon eingestempelt.',
  'Choose somebody of your team.': 'Wählen Sie jemanden aus Ihrem Team.',
  'Enter when this shift ended, within a day of its start.':
    'Geben Sie an, wann die Schicht endete, höchstens einen Tag nach dem Beginn.',
  "Say why this shift isn't paid.": 'Sagen Sie, warum diese Schicht nicht bezahlt wird.',
  'This order was sent meanwhile, so its lines stand.':
    'Die Bestellung ging inzwischen hinaus, ihre Zeilen stehen also fest.',
  'This request was rejected meanwhile.': 'Diese Anforderung wurde inzwischen abgelehnt.',
  'Already ordered.': 'Schon bestellt.',
  'Somebody changed this order meanwhile. Go back to the list and open it again.':
    'Jemand hat diese Bestellung inzwischen geändert. Öffnen Sie sie neu aus der Liste.',
  'This line was taken off the order meanwhile. Open the order again.':
    'Diese Zeile wurde inzwischen aus der Bestellung genommen. Öffnen Sie die Bestellung neu.',
  "This order isn't on its way. Reload the page to see where it stands.":
    'Diese Bestellung ist nicht unterwegs. Laden Sie die Seite neu, dann sehen Sie den Stand.',
  'Some of it is in already, so its way stands.': 'Ein Teil ist schon da, darum bleibt der Lieferweg.',
  'This order has no job.': 'Diese Bestellung gehört zu keinem Auftrag.',
  '# of “{0}” are in already, as you entered first. Receive only what came besides.':
    '# von „{0}“ sind schon gebucht, wie Sie zuerst eingaben. Buchen Sie nur, was dazukam.',
  'Only # of “{0}” are still to come: the rest is in already.': 'Von „{0}“ fehlen nur noch #: Der Rest ist schon da.',
  "This line doesn't go into stock.": 'Diese Zeile geht nicht ins Lager.',
  "This line doesn't go to the job.": 'Diese Zeile geht nicht auf die Baustelle.',
  'All of “{0}” is in already.': '„{0}“ ist schon ganz da.',
  '“{0}” is confirmed already.': '„{0}“ ist schon bestätigt.',
  'only a line that is picked in part ships short.': 'nur eine teilweise gepackte Zeile geht unvollständig mit.',
  'Estimate {0} is billed in full, on invoice {1} last. Reload the page to see it.':
    'Das Angebot {0} ist ganz abgerechnet, zuletzt mit der Rechnung {1}. Laden Sie die Seite neu, dann sehen Sie es.',
  "{0} is archived and wouldn't see this. Choose somebody else.":
    '{0} ist archiviert und würde das nicht sehen. Wählen Sie jemand anderen.',
  'No price list is published yet. Please try again later.':
    'Es ist noch keine Preisliste veröffentlicht. Bitte versuchen Sie es später noch einmal.',
  'The price list has just changed. Read the new one, then accept it.':
    'Die Preisliste hat sich gerade geändert. Lesen Sie die neue und nehmen Sie sie dann an.',
  'A kind of work in this list no longer exists. Reload the page, then save again.':
    'Eine Arbeit in dieser Liste gibt es nicht mehr. Laden Sie die Seite neu und speichern Sie noch einmal.',
  'Accept the marketplace terms first, in Settings → Homeowner marketplace.':
    'Nehmen Sie erst die Bedingungen an: Einstellungen → Marktplatz für Hausbesitzer.',
  'This job is no longer open, or it is not matched to your trades and area.':
    'Dieser Auftrag ist nicht mehr offen oder passt nicht zu Ihren Gewerken und Orten.',
  'The homeowner has chosen you already. You find them in your connections.':
    'Der Hausbesitzer hat Sie schon gewählt. Sie finden ihn bei Ihren Kontakten.',
  'The estimate goes from the lower to the higher amount.':
    'Geben Sie erst den niedrigeren, dann den höheren Betrag an.',
  'The homeowner has chosen you already, so your interest stays on record.':
    'Der Hausbesitzer hat Sie schon gewählt, Ihr Interesse bleibt darum bestehen.',
  'That connection is not yours, or it no longer exists.': 'Dieser Kontakt gehört nicht Ihnen oder besteht nicht mehr.',
  'Write a message first.': 'Schreiben Sie erst eine Nachricht.',
  'This job is {0}, so nothing more can be recorded.':
    'Dieser Auftrag ist abgeschlossen ({0}), mehr lässt sich nicht eintragen.',
  'Connect your card payments first: the fee is only ever taken out of those.':
    'Verbinden Sie erst Ihre Kartenzahlungen: Nur davon wird die Gebühr abgezogen.',
  'Other fees were published meanwhile. Read them before you accept.':
    'Inzwischen wurden andere Gebühren veröffentlicht. Lesen Sie sie, bevor Sie annehmen.',
  "This photo can't be kept. Take it again from a little further back.":
    'Dieses Foto lässt sich nicht speichern. Nehmen Sie es aus etwas mehr Abstand noch einmal auf.',
  'Only its owner can set up a business.': 'Einen Betrieb richtet nur sein Inhaber ein.',
  'Choose an industry.': 'Wählen Sie eine Branche.',
  "You don't have the right to attach this file.": 'Sie dürfen diese Datei nicht anhängen.',
  'The field "{0}" names something of another business.': 'Das Feld „{0}“ nennt etwas aus einem anderen Betrieb.',
  'This is too much for one answer.': 'Das ist zu viel für eine Antwort.',
  'This is too much for one answer. Ask for fewer records at once.':
    'Das ist zu viel auf einmal. Fragen Sie nach weniger Einträgen.',
  'You are asking for a lot at once. Wait for what is on its way, then try again.':
    'Sie fragen viel auf einmal ab. Warten Sie, bis alles da ist, und versuchen Sie es dann noch einmal.',
  'An invoice can have at most # lines. Divide it up.': 'Eine Rechnung fasst höchstens # Zeilen. Teilen Sie sie auf.',
  'An estimate can have at most # lines. Divide it up.': 'Ein Angebot fasst höchstens # Zeilen. Teilen Sie es auf.',
  'An estimate can have at most # options.': 'Ein Angebot fasst höchstens # Optionen.',
  'A work order can have at most # lines. Divide it up.':
    'Ein Arbeitsauftrag fasst höchstens # Zeilen. Teilen Sie ihn auf.',
  'An order can have at most # lines. Divide it up.': 'Eine Bestellung fasst höchstens # Zeilen. Teilen Sie sie auf.',
  'Your role, employer, pay and terms can only be changed by the office.':
    'Ihre Rolle, Ihren Betrieb, Lohn und Bedingungen ändert nur das Büro.',
  "You don't have the right to change this in somebody else's profile.":
    'Das dürfen Sie im Profil anderer nicht ändern.',
  'That isn’t an email address.': 'Das ist keine E-Mail-Adresse.',
  'The email has no subject.': 'Die E-Mail hat keinen Betreff.',
  'The email has no text.': 'Die E-Mail hat keinen Text.',
  'The email is too long. Send large files as a link.': 'Die E-Mail ist zu lang. Schicken Sie große Dateien als Link.',
  'You have sent a lot of emails in the last hour. Wait a while, then send the rest.':
    'Sie haben in der letzten Stunde viele E-Mails gesendet. Warten Sie etwas und senden Sie dann den Rest.',
  'The text holds a character that can’t be sent.': 'Der Text enthält ein Zeichen, das sich nicht senden lässt.',
  'Stripe Connect isn’t set up yet. Ask the admin to finish Connect setup.':
    'Stripe Connect ist noch nicht eingerichtet. Bitten Sie den Administrator, das abzuschließen.',
  'This link has expired. Connect again from the settings.':
    'Dieser Link ist abgelaufen. Verbinden Sie noch einmal in den Einstellungen.',
  'Open the business that you want to connect first.': 'Öffnen Sie erst den Betrieb, den Sie verbinden möchten.',
  'You don’t have the right to connect card payments for this business.':
    'Für diesen Betrieb dürfen Sie keine Kartenzahlungen verbinden.',
  'Stripe doesn’t let us into your account right now. Ask the admin to check the Stripe key.':
    'Stripe lässt uns gerade nicht in Ihr Konto. Bitten Sie den Administrator, den Stripe-Schlüssel zu prüfen.',
  'Only business owners can add another business.': 'Weitere Betriebe legen nur Inhaber an.',
  'Enter a business name.': 'Geben Sie den Namen des Betriebs ein.',
  'Choose a type of work.': 'Wählen Sie eine Art von Arbeit.',
  'You have added a lot of businesses today. Add the next one tomorrow.':
    'Sie haben heute viele Betriebe angelegt. Legen Sie den nächsten morgen an.',
  'Could not create the business.': 'Der Betrieb wurde nicht angelegt.',
  'This invitation was taken up or withdrawn.': 'Diese Einladung wurde angenommen oder zurückgezogen.',
  'They have joined already.': 'Die Person ist schon dabei.',
  'They have been invited five times today. Try again tomorrow.':
    'Heute gingen schon fünf Einladungen hinaus. Versuchen Sie es morgen noch einmal.',
  'That isn’t a phone number.': 'Das ist keine Telefonnummer.',
  'The text message is empty.': 'Die SMS ist leer.',
  'A text message can have at most # characters.': 'Eine SMS fasst höchstens # Zeichen.',
  'Text messaging isn’t switched on yet.': 'SMS sind noch nicht eingeschaltet.',
  'You may look at these books, but not write in the name of the business.':
    'Sie dürfen diese Bücher ansehen, aber nicht im Namen des Betriebs schreiben.',
  'Only the office can ask about the stock.': 'Nach dem Bestand fragt nur das Büro.',
  'Ask a question first.': 'Stellen Sie erst eine Frage.',
  'The question is too long.': 'Die Frage ist zu lang.',
  'That was a lot in one hour. Wait a while, then try again.':
    'Das war viel in einer Stunde. Warten Sie etwas und versuchen Sie es dann noch einmal.',
  'There are no words to start from.': 'Es gibt noch keinen Text, mit dem es losgehen könnte.',
  'The text is too long to draft at once.': 'Der Text ist zu lang für einen einzigen Entwurf.',
  'Try a clearer, flatter photo.': 'Versuchen Sie es mit einem schärferen, gerade aufgenommenen Foto.',

  // Books, reports and the portal
  'Their purchase-order ref': 'Bestellnummer des Kunden',
  'Who landed the job': 'Wer den Auftrag gebracht hat',
  'Discount type': 'Art des Rabatts',
  'A receipt from before the books were locked': 'Ein Beleg aus der Zeit vor der Sperre der Bücher',
  'Receipts from before the books were locked': 'Belege aus der Zeit vor der Sperre der Bücher',
  'The report could not be opened: {0}': 'Der Bericht ließ sich nicht öffnen: {0}',
  "{0} Office edit — times and the crew's photos stay exactly as filed.":
    '{0} – Änderung durch das Büro: Zeiten und Fotos des Teams bleiben, wie sie eingereicht wurden.',
  "Edit this customer's contact & billing details": 'Kontakt- und Rechnungsdaten dieses Kunden ändern',
  'Secure self-service portal link for this customer': 'Sicherer Link zum Kundenportal für diesen Kunden',
  'Portal link': 'Portal-Link',
  'Full who-did-what history for this customer': 'Wer bei diesem Kunden wann was getan hat',
  'Pays by {0}': 'Zahlt per {0}',
  'Opening bal: {0}': 'Anfangssaldo: {0}',
  Billed: 'Abgerechnet',
  complete: 'fertig',
  'No visits yet — completed visits (Recurring services) and lifecycle-stamped jobs land here automatically.':
    'Noch keine Einsätze. Erledigte erscheinen hier von selbst.',
  'Every completed visit is a record — times, photos, notes — you can print or email when a customer asks "when were you here?"':
    'Jeder erledigte Einsatz ist belegt, mit Zeiten, Fotos und Notizen. Fragt ein Kunde „Wann waren Sie da?“, drucken oder mailen Sie den Nachweis.',
  'In – out': 'Von – bis',
  Proof: 'Nachweis',
  'Print / save the full account statement': 'Kontoauszug drucken oder speichern',
  "Edit this customer's internal notes": 'Interne Notizen zu diesem Kunden ändern',
  'written: No internal notes yet — add them when you edit this customer.':
    'Noch keine internen Notizen. Schreiben Sie sie beim Bearbeiten des Kunden.',
  "Couldn't load this record.": 'Der Eintrag wurde nicht geladen.',
  'Convert failed: {0}': 'Nicht umgewandelt: {0}',
  'Visit photo (after)': 'Foto vom Einsatz (nachher)',
  'Visit photo (before)': 'Foto vom Einsatz (vorher)',
  'What you have with {0}': 'Alles zu {0}',
  'The connection dropped, and the invoices may be linked already. Press the button again: it finishes what is left.':
    'Die Verbindung brach ab, die Rechnungen sind vielleicht schon zugeordnet. Drücken Sie noch einmal: Der Rest wird erledigt.',
  'Link # unmatched legacy invoice(s) to {0}': '# alte Rechnung(en) ohne Kunden {0} zuordnen',
  'Legacy invoices with no customer on file — tick the ones that belong to {0}.':
    'Alte Rechnungen ohne Kunden. Haken Sie an, welche zu {0} gehören.',
  'Link selected to {0}': 'Ausgewählte {0} zuordnen',
  'Sets the customer on file and renames the invoice to match.':
    'Trägt den Kunden ein und benennt die Rechnung passend um.',
  'These invoices could not be loaded: {0}': 'Diese Rechnungen wurden nicht geladen: {0}',
  'Tick at least one invoice.': 'Haken Sie mindestens eine Rechnung an.',
  'Link # invoice(s) to {0}?': '# Rechnung(en) {0} zuordnen?',
  'This sets their customer on file and renames them to "{0}".': 'Sie bekommen diesen Kunden und heißen dann „{0}“.',
  'Linking…': 'Wird zugeordnet…',
  'Save this customer first, then create a portal link.':
    'Speichern Sie erst den Kunden, dann gibt es einen Portal-Link.',
  "Couldn't create portal link: {0}": 'Der Portal-Link wurde nicht erstellt: {0}',
  'Account portal': 'Kundenportal',
  'Share this link with {0}.': 'Geben Sie diesen Link an {0}.',
  "you don't have the right to do this.": 'Sie dürfen das nicht.',
  'Print the visit record': 'Einsatznachweis drucken',
  'written: Job visit': 'Einsatz',
  'Write the draft invoice of this visit': 'Rechnungsentwurf für diesen Einsatz schreiben',
  'Adjust the report': 'Bericht ändern',
  'No report filed — write it from the office': 'Kein Bericht da – im Büro schreiben',
  'Email the report': 'Bericht mailen',
  'Print the visit report': 'Einsatzbericht drucken',
  Report: 'Bericht',
  'Adjust the report (office edit)': 'Bericht ändern (durch das Büro)',
  'Email the visit report to the customer': 'Einsatzbericht an den Kunden mailen',
  'CAD — Canadian dollar': 'CAD – Kanadischer Dollar',
  'USD — US dollar': 'USD – US-Dollar',
  'EUR — Euro': 'EUR – Euro',
  'GBP — British pound': 'GBP – Britisches Pfund',
  'e.g. Property mgmt': 'z. B. Hausverwaltung',
  'e.g. Lumber': 'z. B. Bauholz',
  '{0} (# on hand)': '{0} (# vorrätig)',
  'Walk-in customer': 'Laufkunde',
  'SR-1001 (optional)': 'SR-1001 (freiwillig)',
  'This period has been billed by now, so nothing was created or emailed. Its invoice is under Invoices.':
    'Dieser Zeitraum ist inzwischen abgerechnet, darum entstand nichts und ging nichts hinaus. Die Rechnung steht unter „Rechnungen“.',
  'this recurring invoice has been deleted meanwhile.': 'diese wiederkehrende Rechnung wurde inzwischen gelöscht.',
  'Monthly retainer': 'Monatspauschale',
  '(preview unavailable)': '(keine Vorschau)',
  '(preview — auto-numbered on run)': '(Vorschau – die Nummer kommt beim Erstellen)',
  "Couldn't create the repeating invoice “{0}”: {1}": 'Die wiederkehrende Rechnung „{0}“ wurde nicht erstellt: {1}',
  '{0} — invoice total {1}. Set the amount to 0 to reverse the payment (e.g. a cheque that bounced or a wrong entry) — the invoice goes back to unpaid and a reason is kept on the record.':
    '{0} – Rechnungssumme {1}. Mit dem Betrag 0 nehmen Sie die Zahlung zurück (z. B. geplatzter Scheck oder Irrtum). Die Rechnung ist dann wieder offen, und der Grund bleibt vermerkt.',
  'No expenses in range.': 'Keine Ausgaben in diesem Zeitraum.',
  'No invoices in range.': 'Keine Rechnungen in diesem Zeitraum.',
  'No job-tagged activity in range. Tag a job on shifts, expenses & invoices to see per-job margin.':
    'In diesem Zeitraum ist nichts einem Auftrag zugeordnet. Geben Sie bei Schichten, Ausgaben und Rechnungen den Auftrag an, dann sehen Sie seine Marge.',
  'Download all report figures as a spreadsheet (CSV)': 'Alle Zahlen der Berichte als Tabelle (CSV) herunterladen',
  'All dates': 'Alle Tage',
  'Until {d}': 'Bis {d}',
  'Since {d}': 'Seit {d}',
  'Run the report first.': 'Erstellen Sie erst den Bericht.',
  'How was this payment made?': 'Wie wurde bezahlt?',
  '{0} Balance due {1} How was this payment made?': '{0}, noch offen {1}. Wie wurde bezahlt?',
  'Pick what to create — you can edit everything before saving.':
    'Wählen Sie, was entstehen soll. Vor dem Speichern können Sie alles ändern.',
  'Read from the photo': 'Vom Foto gelesen',
  'No line items detected': 'Keine Zeilen erkannt',
  'Create sales invoice': 'Rechnung erstellen',
  'Create expense': 'Ausgabe erstellen',
  'Extracting vendor, line items and totals — a few seconds.':
    'Lieferant, Zeilen und Summen werden gelesen. Das dauert ein paar Sekunden.',
  'Scan failed: {0}': 'Nicht gelesen: {0}',
  "Expenses can't be entered here yet, so nothing was filled in.":
    'Ausgaben lassen sich hier noch nicht eintragen, darum ist nichts ausgefüllt.',
  'Expense pre-filled from the photo — review the amount & category, then tap Add expense.':
    'Aus dem Foto ausgefüllt. Prüfen Sie Betrag und Kategorie, dann „Ausgabe speichern“.',
  "Couldn't determine your account.": 'Ihr Konto ließ sich nicht feststellen.',
  'No line items to invoice.': 'Keine Zeilen zum Abrechnen.',
  'Draft invoice {0} created from the photo — open it in Invoices to set the customer & send.':
    'Rechnungsentwurf {0} aus dem Foto erstellt. Öffnen Sie ihn unter „Rechnungen“, um den Kunden einzutragen und zu senden.',
  "The project wasn't changed: {0}": 'Das Projekt wurde nicht geändert: {0}',
  "The visit wasn't changed: {0}": 'Der Einsatz wurde nicht geändert: {0}',
  "This project has time entries logged against it, so it can't be deleted. Use Archive instead — it keeps the records but hides it from new clock-ins.":
    'Auf dieses Projekt sind Stunden gebucht, darum lässt es sich nicht löschen. Archivieren Sie es: Die Einträge bleiben, und beim Einstempeln steht es nicht mehr zur Wahl.',
  "This visit has hours, an invoice or other records against it, so it can't be deleted. Use Archive instead — it keeps the records but hides it from new clock-ins.":
    'Zu diesem Einsatz gehören Stunden, eine Rechnung oder anderes, darum lässt er sich nicht löschen. Archivieren Sie ihn: Die Einträge bleiben, und beim Einstempeln steht er nicht mehr zur Wahl.',
  "When did you last need a worker you didn't have?": 'Wann fehlte Ihnen zuletzt jemand?',
  'This week': 'Diese Woche',
  'In the last 3 months': 'In den letzten 3 Monaten',
  'Longer ago': 'Länger her',
  Never: 'Nie',
  'How often does that happen?': 'Wie oft kommt das vor?',
  'Most weeks': 'Fast jede Woche',
  'Most months': 'Fast jeden Monat',
  Seasonally: 'Je nach Saison',
  Rarely: 'Selten',
  'Last time it happened, what did it cost you?': 'Was hat es Sie beim letzten Mal gekostet?',
  'Lost or turned down a job': 'Auftrag verloren oder abgelehnt',
  'Delayed a job': 'Auftrag verschoben',
  'Paid overtime to cover': 'Überstunden bezahlt',
  'Used a temp agency': 'Zeitarbeit genommen',
  'Nothing much': 'Nicht viel',
  "Can't share right now.": 'Teilen geht gerade nicht.',
  'Copy this link to share.': 'Kopieren Sie diesen Link, um ihn weiterzugeben.',
  'check email setup in Settings': 'Prüfen Sie die E-Mail-Einstellungen',
  'Using your private Wrenfold address': 'Ihre private Wrenfold-Adresse wird benutzt',
  'Use my private Wrenfold address': 'Meine private Wrenfold-Adresse nehmen',
  '— customers see the alias; replies reach your inbox': '– Kunden sehen diese Adresse; Antworten kommen bei Ihnen an',
  '— keep your real email private; replies still reach your inbox':
    '– Ihre echte Adresse bleibt privat; Antworten kommen trotzdem an',
  'no sms consent / no phone': 'kein Einverständnis mit SMS oder keine Nummer',
  'SMS disabled (super-admin setting off)': 'SMS sind ausgeschaltet',
  'Income tax': 'Einkommensteuer',
  'Federal tax': 'Bundessteuer',
  'State tax': 'Steuer des Bundesstaats',
  'Social Security': 'Social Security',
  'Income tax (PAYE)': 'Einkommensteuer (PAYE)',
  Pension: 'Rente',
  'PAYG tax': 'Einkommensteuer (PAYG)',
  Superannuation: 'Altersvorsorge',
  'Income tax (TDS)': 'Einkommensteuer (TDS)',
  'Provident Fund': 'Vorsorgefonds',
  'Professional tax': 'Berufssteuer',
  'Social insurance': 'Sozialversicherung',
  Health: 'Krankenversicherung',
  'Social security': 'Sozialversicherung',
  'Social insurance / pension': 'Sozialversicherung / Rente',
  Utilities: 'Strom, Wasser, Gas',
  "The saved budget couldn't be read, so it can't be changed now: {0}":
    'Das gespeicherte Budget ließ sich nicht lesen und darum jetzt nicht ändern: {0}',
  'Not divided yet': 'Noch nicht aufgeteilt',
  "the job was deleted meanwhile, or you don't have the right to change it.":
    'der Auftrag wurde inzwischen gelöscht, oder Sie dürfen ihn nicht ändern.',
  'Saved ✓ — # h total. Burn shows in the job-costing report.':
    'Gespeichert ✓ – insgesamt # Std. Den Verbrauch zeigt der Bericht „Auftragskosten“.',
  'Archived in your team: give this to somebody else': 'In Ihrem Team archiviert: Geben Sie das jemand anderem',
  'Logo must be under 3MB.': 'Das Logo muss kleiner als 3 MB sein.',
  "This file can't be shown as a picture. Choose a PNG, JPEG or SVG.":
    'Diese Datei lässt sich nicht als Bild zeigen. Wählen Sie PNG, JPEG oder SVG.',
  Created: 'Angelegt',
  Edited: 'Bearbeitet',
  'Changed price': 'Preis geändert',
  Deleted: 'Gelöscht',
  Archived: 'Archiviert',
  Restored: 'Wiederhergestellt',
  Activated: 'Aktiviert',
  Deactivated: 'Deaktiviert',
  Imported: 'Importiert',
  Exported: 'Exportiert',
  Printed: 'Gedruckt',
  Viewed: 'Angesehen',
  Downloaded: 'Heruntergeladen',
  Emailed: 'Gemailt',
  'Recorded payment': 'Zahlung gebucht',
  'Marked paid': 'Als bezahlt gekennzeichnet',
  'Marked unpaid': 'Als offen gekennzeichnet',
  'Voided payment': 'Zahlung storniert',
  'Un-voided payment': 'Storno zurückgenommen',
  'Corrected payment': 'Zahlung berichtigt',
  'Deleted payment': 'Zahlung gelöscht',
  'Reversed payment': 'Zahlung zurückgenommen',
  'Receipt made by itself': 'Quittung von selbst erstellt',
  'Texted invoice': 'Rechnung per SMS geschickt',
  'Texted reminder': 'Mahnung per SMS geschickt',
  'Emailed invoice': 'Rechnung gemailt',
  'Deleted invoice': 'Rechnung gelöscht',
  'Deleted estimate': 'Angebot gelöscht',
  'Converted estimate → invoice': 'Angebot → Rechnung',
  'Converted work order → invoice': 'Arbeitsauftrag → Rechnung',
  'Rejected work order': 'Arbeitsauftrag abgelehnt',
  'Created from estimate': 'Aus Angebot angelegt',
  'Task made for a planned visit': 'Aufgabe für geplanten Einsatz angelegt',
  'Sent visit summary': 'Zusammenfassung gesendet',
  'Emailed report': 'Bericht gemailt',
  'Adjusted report': 'Bericht geändert',
  'Billed callback': 'Nacharbeit abgerechnet',
  'Billed change order': 'Nachtrag abgerechnet',
  'Created purchase order': 'Bestellung angelegt',
  'Edited purchase order': 'Bestellung geändert',
  'Ordered materials': 'Material bestellt',
  'Approved & ordered materials': 'Material freigegeben und bestellt',
  'Received materials': 'Wareneingang gebucht',
  'Resolved incident': 'Vorfall abgeschlossen',
  'Asked a payment back': 'Zahlung zurückgefordert',
  'No longer asked a payment back': 'Rückforderung zurückgenommen',
  'Merged two workers': 'Zwei Mitarbeiter zusammengeführt',
  'Linked worker to login': 'Mitarbeiter mit Anmeldung verbunden',
  'Linked customer': 'Kunden zugeordnet',
  'Decided about warehouse hours': 'Über Lagerstunden entschieden',
  'Changed industry': 'Branche geändert',
  'Linked bookkeeper': 'Buchhaltung verbunden',
  'Opened full account': 'Ganzes Konto geöffnet',
  '{0} — OVER budget': '{0} – über dem Budget',
  '{0} — nearing budget': '{0} – fast am Budget',
  '# / # h (#)': '# / # Std. (#)',
  'Account portal — {0}': 'Kundenportal – {0}',
  Drafting: 'Wird entworfen',
  'Reading the invoice': 'Die Rechnung wird gelesen',
  "Couldn't reject: {0}": 'Nicht abgelehnt: {0}',
  'Invoice {0} created (no email on file for this customer — send it from Invoices)':
    'Rechnung {0} erstellt (der Kunde hat keine E-Mail-Adresse – senden Sie sie unter „Rechnungen“)',
  "Invoice {0} created (created — but its link couldn't be made, so nothing was emailed; send it from Invoices)":
    'Rechnung {0} erstellt, aber nicht gesendet, weil der Link fehlt. Senden Sie sie unter „Rechnungen“',
  "Invoice {0} created (created — but the email didn't send; check Settings → email)":
    'Rechnung {0} erstellt, aber die E-Mail ging nicht hinaus. Prüfen Sie die E-Mail-Einstellungen',
  Pay: 'Bezahlen',
  'terms #': 'Bedingungen #',
  'schedule v#': 'Preisliste v#',
  'Dashboard — Wrenfold Bookkeeping': 'Übersicht – Wrenfold Bookkeeping',
  'Wrenfold Books — Estimates & Invoicing': 'Wrenfold Books – Angebote und Rechnungen',
  'Wrenfold Trade — Field & Crew': 'Wrenfold Trade – Baustelle und Team',
  'Wrenfold Warehouse & Logistics': 'Wrenfold Lager und Logistik',
  'Open the payment links page of your payment provider.':
    'Öffnen Sie bei Ihrem Zahlungsanbieter die Seite mit den Zahlungslinks.',
  Croatia: 'Kroatien',
  Cyprus: 'Zypern',
  Estonia: 'Estland',
  Gibraltar: 'Gibraltar',
  Latvia: 'Lettland',
  Liechtenstein: 'Liechtenstein',
  Lithuania: 'Litauen',
  Luxembourg: 'Luxemburg',
  Malta: 'Malta',
  Slovakia: 'Slowakei',
  Slovenia: 'Slowenien',
  'Portal not connected yet. See SETUP-PORTAL.md.': 'Das Portal ist noch nicht verbunden. Siehe SETUP-PORTAL.md.',
  'Portal not connected.': 'Das Portal ist nicht verbunden.',
  'National Insurance': 'Sozialversicherung (NI)',
  'Invoice {0} created and emailed to {1} ✓': 'Rechnung {0} erstellt und an {1} gesendet ✓',

  // The marketplace
  'No messages yet. Say hello, ask what you need to quote properly, and agree the next step before anyone books a visit.':
    'Noch keine Nachrichten. Grüßen Sie, fragen Sie, was Sie für ein Angebot brauchen, und vereinbaren Sie den nächsten Schritt, bevor jemand einen Termin macht.',
  'Loading the conversation…': 'Die Unterhaltung wird geladen…',
  'Write a message…': 'Nachricht schreiben…',
  'No homeowner has chosen you yet.': 'Noch hat Sie kein Hausbesitzer gewählt.',
  'written: Homeowner (contact locked)': 'Hausbesitzer (Kontakt gesperrt)',
  'You marked this: quoted.': 'Von Ihnen gekennzeichnet: Angebot gemacht.',
  'You marked this: hired. Well done.': 'Von Ihnen gekennzeichnet: Auftrag bekommen. Gut gemacht!',
  'You marked this: not hired.': 'Von Ihnen gekennzeichnet: Auftrag nicht bekommen.',
  'The homeowner chose you for this job.': 'Der Hausbesitzer hat Sie für diese Arbeit gewählt.',
  'Their contact details were shared with you. Connection fee {0} · {1}.':
    'Sie haben die Kontaktdaten. Vermittlungsgebühr {0} · {1}.',
  'Their contact details are locked until the connection fee ({0}) is settled.':
    'Die Kontaktdaten sehen Sie, sobald die Vermittlungsgebühr ({0}) bezahlt ist.',
  'The job was closed before their contact details were shared. You owe nothing for it.':
    'Der Auftrag wurde geschlossen, bevor Sie die Kontaktdaten bekamen. Sie schulden dafür nichts.',
  'Locked until the connection fee ({0}) is settled. You can still message the homeowner below.':
    'Gesperrt, bis die Vermittlungsgebühr ({0}) bezahlt ist. Schreiben können Sie dem Hausbesitzer unten trotzdem.',
  'They were never shared.': 'Sie wurden nie weitergegeben.',
  'What is wrong': 'Was nicht stimmt',
  'Job details': 'Einzelheiten',
  'Job is {0}': 'Auftrag: {0}',
  'Opened as the job “{0}”.': 'Als Auftrag „{0}“ angelegt.',
  'What the homeowner wrote': 'Was der Hausbesitzer schrieb',
  'The job': 'Die Arbeit',
  "The homeowner's name and contact details stay hidden until they choose you. Wrenfold does not price the work.":
    'Name und Kontaktdaten sehen Sie erst, wenn der Hausbesitzer Sie wählt. Wrenfold macht keine Preise für die Arbeit.',
  'All open jobs': 'Alle offenen Arbeiten',
  'That job is no longer open, or it is not matched to your trades and area.':
    'Diese Arbeit ist nicht mehr offen oder passt nicht zu Ihren Gewerken und Orten.',
  'What is needed': 'Was gebraucht wird',
  'The thing itself': 'Das Gerät selbst',
  'Homeowner account': 'Konto des Hausbesitzers',
  'Phone on file': 'Telefon hinterlegt',
  'yes — # jobs posted on Wrenfold': 'ja – # Arbeiten auf Wrenfold ausgeschrieben',
  'no — first job here': 'nein – die erste Arbeit hier',
  'If the homeowner chooses you': 'Wenn der Hausbesitzer Sie wählt',
  '{0} — win or lose': '{0} – ob Sie den Auftrag bekommen oder nicht',
  'read this page': 'haben diese Seite gelesen',
  'nobody else yet': 'noch niemand sonst',
  '# of # have replied': '# von # haben geantwortet',
  'gave an estimate': 'nannten einen Preis',
  'you are up against real numbers': 'es liegen echte Zahlen vor',
  'nobody has priced it': 'noch ohne Preis',
  'got the contact': 'bekamen den Kontakt',
  'already talking': 'schon im Gespräch',
  'then it expires': 'dann läuft es ab',
  'Activity on this bid': 'Was sich hier tut',
  '· if chosen you pay': '· wenn Sie gewählt werden, zahlen Sie',
  ', win or lose': ', ob Sie den Auftrag bekommen oder nicht',
  'You have not replied to this one.': 'Sie haben sich hier noch nicht gemeldet.',
  'no estimate given': 'kein Preis genannt',
  'The homeowner chose you — see Your connections below':
    'Der Hausbesitzer hat Sie gewählt – siehe unten bei Ihren Kontakten',
  'Free. The homeowner sees your business name, trade, area and this note — not your contact details — and decides whether to connect. If they choose you, you get their details and pay the published connection fee ({0}), win or lose.':
    'Kostenlos. Der Hausbesitzer sieht Namen, Gewerk und Gegend Ihres Betriebs und diese Notiz, nicht Ihre Kontaktdaten, und entscheidet. Wählt er Sie, bekommen Sie seine Daten und zahlen die veröffentlichte Vermittlungsgebühr ({0}), ob Sie den Auftrag bekommen oder nicht.',
  'These are the newest # of #. Choose fewer towns or trades in the settings to see the others.':
    'Das sind die neuesten # von #. Mit weniger Orten oder Gewerken in den Einstellungen sehen Sie die anderen.',
  'You have not opened this one yet': 'Noch nicht geöffnet',
  'Right now there is # open job on Wrenfold': 'Gerade gibt es # offene Arbeit auf Wrenfold',
  'Right now there are # open jobs on Wrenfold': 'Gerade gibt es # offene Arbeiten auf Wrenfold',
  'Right now there is # open job on Wrenfold.': 'Gerade gibt es # offene Arbeit auf Wrenfold.',
  'Right now there are # open jobs on Wrenfold.': 'Gerade gibt es # offene Arbeiten auf Wrenfold.',
  'Right now there is # open job on Wrenfold, # matching your setup.':
    'Gerade gibt es # offene Arbeit auf Wrenfold, # davon passt zu Ihren Angaben.',
  'Right now there are # open jobs on Wrenfold, # matching your setup.':
    'Gerade gibt es # offene Arbeiten auf Wrenfold, # davon passen zu Ihren Angaben.',
  'No trades are selected, so nothing can match.': 'Es ist kein Gewerk gewählt, darum kann nichts passen.',
  'Choose the trades you work in, in Settings → Homeowner marketplace.':
    'Wählen Sie Ihre Gewerke: Einstellungen → Marktplatz für Hausbesitzer.',
  'No types of work are selected, so nothing can match.':
    'Es ist keine Art von Arbeit gewählt, darum kann nichts passen.',
  'Tick the work you actually take on, in Settings → Homeowner marketplace. An empty list never means everything.':
    'Haken Sie an, was Sie wirklich machen: Einstellungen → Marktplatz für Hausbesitzer. Eine leere Liste heißt nie „alles“.',
  'No service areas are set, so nothing can match.': 'Es ist kein Einsatzgebiet angegeben, darum kann nichts passen.',
  'Add the towns and cities you travel to, in Settings → Homeowner marketplace.':
    'Tragen Sie ein, in welche Orte Sie fahren: Einstellungen → Marktplatz für Hausbesitzer.',
  'There are no open homeowner jobs at all right now.': 'Gerade gibt es keine offenen Arbeiten von Hausbesitzern.',
  'Your setup is complete — when a homeowner posts work in your trades and area, it appears here.':
    'Bei Ihnen ist alles eingestellt. Sucht ein Hausbesitzer in Ihrem Gewerk und Ihrer Gegend, steht es hier.',
  'When a homeowner posts work in your trades and area, it appears here.':
    'Sucht ein Hausbesitzer in Ihrem Gewerk und Ihrer Gegend, steht es hier.',
  'There is # open job right now, but none in your trades and areas.':
    'Gerade gibt es # offene Arbeit, aber nicht in Ihren Gewerken und Orten.',
  'There are # open jobs right now, but none in your trades and areas.':
    'Gerade gibt es # offene Arbeiten, aber keine in Ihren Gewerken und Orten.',
  'Widen the area or add trades in Settings → Homeowner marketplace.':
    'Nehmen Sie mehr Orte oder Gewerke dazu: Einstellungen → Marktplatz für Hausbesitzer.',
  Flexible: 'Zeitlich offen',
  'This homeowner has connected with you before': 'Mit diesem Hausbesitzer hatten Sie schon Kontakt',
  'This homeowner has posted on Wrenfold before': 'Dieser Hausbesitzer hat schon Arbeiten ausgeschrieben',
  'Repeat customer · chose you # times': 'Stammkunde · hat Sie #-mal gewählt',
  'Repeat customer · # jobs posted': 'Stammkunde · # Arbeiten ausgeschrieben',
  'Not hired': 'Nicht bekommen',
  'see Settings for the price list': 'Preisliste siehe Einstellungen',
  'Not accepting yet': 'Noch nicht angenommen',
  'accept marketplace connections in': 'nehmen Sie Vermittlungen an unter',
  'to show interest.': ', um Interesse zu zeigen.',
  'What you pay until you accept v{0}': 'Was Sie zahlen, bis Sie v{0} annehmen',
  'What v{0} asks for': 'Was v{0} verlangt',
  'Fee is capped at {0} per job, applies within # days of the introduction, and reverses if the payment is refunded or disputed.':
    'Die Gebühr beträgt höchstens {0} je Auftrag, gilt # Tage ab der Vermittlung und entfällt, wenn die Zahlung zurückgeht oder bestritten wird.',
  'Schedule v#.': 'Preisliste v#.',
  'Schedule v# (not yet switched on).': 'Preisliste v# (noch nicht in Kraft).',
  'Charged per connection the homeowner chooses, whether or not you win the job.':
    'Berechnet für jede Vermittlung, die der Hausbesitzer wählt, ob Sie den Auftrag bekommen oder nicht.',
  'Never for seeing a job or showing interest.': 'Nie fürs Ansehen oder für gezeigtes Interesse.',
  'Not accepted': 'Nicht angenommen',
  '— homeowners cannot send you jobs yet.': '– Hausbesitzer können Ihnen noch keine Arbeiten schicken.',
  '— you can browse jobs but not show interest.': '– Sie können Arbeiten ansehen, aber kein Interesse zeigen.',
  'The published fees have changed to v{0}.': 'Die veröffentlichten Gebühren sind jetzt v{0}.',
  'The published fee schedule has changed to v{0}.': 'Die veröffentlichte Preisliste ist jetzt v{0}.',
  'Until you accept them, new introductions cost what you agreed to in v{0}.':
    'Bis Sie zustimmen, kosten neue Vermittlungen, was Sie mit v{0} angenommen haben.',
  'Nothing is charged by them.': 'Sie verlangen nichts.',
  'You accepted v{0}, so no new fee can apply to you until you read the current one and accept it. Your jobs keep coming either way.':
    'Sie haben v{0} angenommen. Eine neue Gebühr gilt für Sie erst, wenn Sie die jetzige lesen und annehmen. Arbeiten bekommen Sie so oder so.',
  'Recording…': 'Wird vermerkt…',
  "Couldn't record acceptance: {0}": 'Die Annahme wurde nicht vermerkt: {0}',
  "Accepted — recorded with today's date and the schedule version above.":
    'Angenommen – vermerkt mit dem heutigen Datum und der Preisliste oben.',
  "Couldn't withdraw: {0}": 'Nicht zurückgezogen: {0}',
  'Withdrawn. Existing attributions stay on record; no new fees will apply.':
    'Zurückgezogen. Bisherige Vermittlungen bleiben vermerkt, neue Gebühren fallen nicht an.',
  'Withdrawn. Existing connections stay on record; homeowners can no longer choose you.':
    'Zurückgezogen. Bisherige Kontakte bleiben vermerkt, wählen können Hausbesitzer Sie nicht mehr.',
  'It could not be loaded whether you share, so it can’t be changed now.':
    'Ob Sie teilen, ließ sich nicht laden und darum jetzt nicht ändern.',
  'Sharing withdrawn': 'Teilen beendet',
  'Turn sharing back on': 'Wieder teilen',
  'Not saved: {0}': 'Nicht gespeichert: {0}',
  'Sharing is on. Customers who confirm their home see your customer-facing records from now on.':
    'Sie teilen jetzt. Kunden, die ihr Haus bestätigen, sehen ab sofort Ihre Unterlagen für sie.',
  'Withdrawn. Nothing new from your account appears in any home file; what a customer already received stays with them.':
    'Beendet. Neues von Ihnen erscheint in keiner Hausakte mehr. Was ein Kunde schon hat, behält er.',
  'Tick a trade above first — the work list appears here.':
    'Haken Sie oben erst ein Gewerk an, dann stehen hier die Arbeiten.',
  'The work catalogue did not load, so nothing can be ticked. Reload the page; if it keeps happening, tell us.':
    'Die Liste der Arbeiten wurde nicht geladen, darum lässt sich nichts anhaken. Laden Sie die Seite neu. Hilft das nicht, sagen Sie uns Bescheid.',
  '— nothing ticked yet, so no jobs in this trade will reach you':
    '– noch nichts angehakt, darum kommt aus diesem Gewerk nichts',
  'Price list not published yet.': 'Die Preisliste ist noch nicht veröffentlicht.',
  'All set — # of # open job match you right now.': 'Alles bereit – gerade passt # von # offenen Arbeit zu Ihnen.',
  'All set — # of # open jobs match you right now.': 'Alles bereit – gerade passen # von # offenen Arbeiten zu Ihnen.',
  'Each one is required. These numbers come from what is SAVED, so if a tick does not appear here, it did not save.':
    'Alles davon ist nötig. Gezählt wird, was GESPEICHERT ist: Fehlt hier ein Haken, wurde er nicht gespeichert.',
  'Read the terms first, then you can accept them.': 'Lesen Sie erst die Bedingungen, dann können Sie sie annehmen.',
  'Your towns and papers could not be loaded, so they can’t be changed now.':
    'Ihre Orte und Nachweise wurden nicht geladen und lassen sich darum jetzt nicht ändern.',
  'None added yet.': 'Noch keine eingetragen.',
  'Photo on file': 'Foto hinterlegt',
  'Not saved yet — press Save.': 'Noch nicht gespeichert – drücken Sie „Speichern“.',
  'Areas saved, but {0} was not: {1}': 'Orte gespeichert, {0} aber nicht: {1}',
  'What you told us about homeowner jobs could not be loaded, so it can’t be changed now.':
    'Ihre Angaben zu Arbeiten von Hausbesitzern wurden nicht geladen und lassen sich darum jetzt nicht ändern.',
  'Not saved yet — press Save trades & area': 'Noch nicht gespeichert – drücken Sie „Gewerke und Gebiet speichern“',
  'Trades and area saved, but the work list was not: {0}':
    'Gewerke und Gebiet gespeichert, die Liste der Arbeiten aber nicht: {0}',
  'Saved, but the city list was not: {0}': 'Gespeichert, nur die Liste der Orte nicht: {0}',
  'Saved.': 'Gespeichert.',
  'the whole country': 'das ganze Land',
  'Nothing will match yet: no work types are ticked, and an empty list never means everything.':
    'Noch passt nichts: Es ist keine Arbeit angehakt, und eine leere Liste heißt nie „alles“.',
  'Nothing will match yet: add at least one town or city you cover.':
    'Noch passt nichts: Tragen Sie mindestens einen Ort ein.',
  'Nothing will match yet: choose at least one trade.': 'Noch passt nichts: Wählen Sie mindestens ein Gewerk.',
  'Accept the marketplace terms to show interest in them.': 'Nehmen Sie die Bedingungen an, um Interesse zu zeigen.',
  '# trade': '# Gewerk',
  '# trades': '# Gewerke',
  '# open job': '# offene Arbeit',
  '# open jobs': '# offene Arbeiten',
  "You'll be emailed when a matching job is posted.": 'Sie bekommen eine E-Mail, wenn eine passende Arbeit dazukommt.',
  "Job emails switched off. You'll still see jobs in Homeowner jobs and get in-app notices.":
    'E-Mails zu Arbeiten sind aus. Sie sehen sie weiter unter „Aufträge von Hausbesitzern“ und bekommen Hinweise in der App.',
  'If the homeowner chooses to connect with you, you get their details and pay the published connection fee (':
    'Wählt der Hausbesitzer Sie, bekommen Sie seine Daten und zahlen die veröffentlichte Vermittlungsgebühr (',
  '), whether or not you win the work. Set the trades and area you cover in':
    '), ob Sie den Auftrag bekommen oder nicht. Ihre Gewerke und Orte stellen Sie ein unter',
  'A homeowner who already knows you can send you a job through Wrenfold, and we keep track of the introduction. A connection fee applies only when an invoice on that job is paid online through Wrenfold, only for a new customer, and only at the amounts below. A request that goes nowhere costs nothing. Part of the fee goes to the homeowner. This table is the whole price.':
    'Ein Hausbesitzer, der Sie schon kennt, kann Ihnen über Wrenfold einen Auftrag schicken, und wir vermerken die Vermittlung. Eine Gebühr fällt nur an, wenn eine Rechnung dazu online über Wrenfold bezahlt wird, nur bei neuen Kunden und nur in der Höhe unten. Eine Anfrage, aus der nichts wird, kostet nichts. Einen Teil der Gebühr bekommt der Hausbesitzer. Diese Tabelle ist der ganze Preis.',
  'The Wrenfold homeowner app gives homeowners one file for their house. A customer who confirms their home sees there only what you would hand them anyway: visit dates, invoice numbers and totals, and warranty certificates. Never your notes, costs, crew or photos.':
    'In der Wrenfold-App für Hausbesitzer hat jedes Haus seine Akte. Ein Kunde, der sein Haus bestätigt, sieht dort nur, was Sie ihm ohnehin geben: Termine, Nummern und Summen der Rechnungen und Garantiescheine. Nie Ihre Notizen, Kosten, Ihr Team oder Fotos.',
  'When something comes due at that home, the request goes to you first, not to the marketplace. Sharing is on by default, and you can withdraw it here at any time.':
    'Ist an dem Haus etwas fällig, fragt man zuerst Sie, nicht den Marktplatz. Sie teilen von Anfang an und können das hier jederzeit beenden.',
  'Your own record of where you work. It does not decide which homeowner jobs reach you — that is Cities you cover.':
    'Ihre eigene Notiz, wo Sie arbeiten. Welche Arbeiten zu Ihnen kommen, entscheidet sie nicht: Das tun Ihre Orte oben.',
  'What you enter is what you tell us. Wrenfold records it; we do not verify or certify it, and homeowners never see it. Some work may require credential verification before your business can be shown to homeowners.':
    'Es sind Ihre eigenen Angaben. Wrenfold vermerkt sie, prüft oder bescheinigt sie nicht, und Hausbesitzer sehen sie nie. Für manche Arbeiten müssen Nachweise geprüft sein, bevor Ihr Betrieb Hausbesitzern gezeigt wird.',
  "Which trades' jobs reach you at all. Nothing ticked in a trade means no jobs from that trade — we never assume.":
    'Aus welchen Gewerken Arbeiten zu Ihnen kommen. Ist in einem Gewerk nichts angehakt, kommt daraus nichts: Wir nehmen nichts an.',
  "Selecting a service tells Wrenfold what work you're interested in receiving. It does not mean Wrenfold has verified your licences, certifications, insurance or other credentials. Some work may require credential verification before your business can be shown to homeowners.":
    'Mit einer Arbeit sagen Sie, was Sie bekommen möchten. Es heißt nicht, dass Wrenfold Ihre Zulassungen, Nachweise oder Versicherungen geprüft hat. Für manche Arbeiten müssen Nachweise geprüft sein, bevor Ihr Betrieb Hausbesitzern gezeigt wird.',
  'Homeowners post jobs on the marketplace site. Seeing a job and showing interest are free. When a homeowner chooses to connect with you, you get their details and pay the published connection fee below, whether or not you win the work.':
    'Hausbesitzer schreiben Arbeiten auf dem Marktplatz aus. Ansehen und Interesse zeigen kosten nichts. Wählt Sie ein Hausbesitzer, bekommen Sie seine Daten und zahlen die Vermittlungsgebühr unten, ob Sie den Auftrag bekommen oder nicht.',
  'There is never a charge for seeing a job or raising your hand: no subscription, no credits, and no jobs held back because of their size. This is separate from the homeowner connections fee.':
    'Ansehen und sich melden kostet nie etwas: kein Abo, keine Guthaben, und keine Arbeit wird wegen ihrer Größe zurückgehalten. Die Gebühr für Kontakte zu Hausbesitzern ist etwas anderes.',
  "You'll see jobs in {0} for {1}": 'Sie sehen Arbeiten in {0} für {1}',
  '{0} match right now.': 'gerade passen {0}.',
  'Every amount is currently $0': 'Derzeit steht jeder Betrag auf $0',
  'connections are tracked and nothing is charged or paid.':
    'Vermittlungen werden vermerkt, berechnet oder bezahlt wird nichts.',
  'connections are recorded and nothing is charged.': 'Vermittlungen werden vermerkt, berechnet wird nichts.',
  '# response to this job': '# Meldung auf diese Arbeit',
  '# responses to this job': '# Meldungen auf diese Arbeit',

  // Certificates of the trades
  'Apprentice Electrician': 'Elektriker-Lehrling',
  'Journeyman / Construction Electrician (Red Seal)': 'Elektrikergeselle (Red Seal)',
  'Master Electrician': 'Elektromeister',
  'Arc Flash': 'Schutz vor Störlichtbögen',
  'Low-voltage / Class 2': 'Schwachstrom / Klasse 2',
  'Low-voltage': 'Schwachstrom',
  'Fiber optic': 'Glasfaser',
  'BICSI / structured cabling': 'BICSI / strukturierte Verkabelung',
  'Fire Alarm (CFAA)': 'Brandmeldeanlagen (CFAA)',
  'Master Plumber': 'Installateurmeister',
  'Backflow Assembly Tester': 'Prüfer für Rückflussverhinderer',
  'Cross-connection Control': 'Schutz vor Querverbindungen',
  'Journeyman Steamfitter/Pipefitter (Red Seal)': 'Rohrleitungsbauer-Geselle (Red Seal)',
  'Pressure pipe welding': 'Schweißen von Druckrohren',
  'Propane / LPG': 'Propan / Flüssiggas',
  'Refrigeration & A/C Mechanic (Red Seal)': 'Kälte- und Klimatechniker (Red Seal)',
  'Refrigerant handling / F-gas (ODP)': 'Umgang mit Kältemitteln / F-Gase',
  'A/C refrigerant handling': 'Kältemittel in Klimaanlagen',
  'HVAC installer': 'Monteur für Heizung und Klima',
  'Sheet Metal Worker (Red Seal)': 'Blechbearbeiter (Red Seal)',
  'Testing/Adjusting/Balancing (TAB)': 'Einregulierung von Lüftungen (TAB)',
  'CWB (Canadian Welding Bureau)': 'CWB (kanadisches Schweißbüro)',
  'Welder (Red Seal)': 'Schweißer (Red Seal)',
  'ASME pressure': 'ASME Druckgeräte',
  'CSA W47.1 structural': 'CSA W47.1 Stahlbau',
  'SMAW / Stick': 'Lichtbogenhandschweißen (SMAW)',
  'GMAW / MIG': 'MIG/MAG (GMAW)',
  'GTAW / TIG': 'WIG (GTAW)',
  'Boilermaker (Red Seal)': 'Kesselbauer (Red Seal)',
  'Pressure welding': 'Schweißen von Druckgeräten',
  'Ironworker (Red Seal)': 'Stahlbaumonteur (Red Seal)',
  Rigging: 'Anschlagen von Lasten',
  'Signal person': 'Einweiser',
  'Industrial Mechanic / Millwright (Red Seal)': 'Industriemechaniker (Red Seal)',
  'Laser alignment': 'Laserausrichtung',
  Excavator: 'Bagger',
  Loader: 'Radlader',
  Dozer: 'Planierraupe',
  Grader: 'Grader',
  Backhoe: 'Baggerlader',
  'Ground Disturbance': 'Erdarbeiten an Leitungen',
  'Mobile Crane Operator': 'Mobilkranführer',
  'Tower Crane Operator': 'Turmdrehkranführer',
  'Boom Truck': 'Ladekran',
  'Bricklayer / Mason (Red Seal)': 'Maurer (Red Seal)',
  'Swing stage / suspended access': 'Hängebühne / Seilzugang',
  'Suspended access': 'Hängebühne',
  'Concrete Finisher (Red Seal)': 'Betonbauer (Red Seal)',
  'Concrete pump operator': 'Betonpumpenführer',
  'Reinforcing Ironworker / Rodworker': 'Eisenflechter',
  'Painter & Decorator (Red Seal)': 'Maler und Lackierer (Red Seal)',
  'Industrial coatings (NACE/SSPC)': 'Industriebeschichtung (NACE/SSPC)',
  'Drywall Finisher / Taper': 'Trockenbauer, Verspachteln',
  Stilts: 'Arbeitsstelzen',
  'Insulator / Heat & Frost (Red Seal)': 'Isolierer (Red Seal)',
  'Asbestos abatement': 'Asbestsanierung',
  'Asbestos Awareness': 'Asbest-Grundwissen',
  'Roofer (Red Seal)': 'Dachdecker (Red Seal)',
  'Torch-on / hot works': 'Schweißbahn / Heißarbeiten',
  'Glazier (Red Seal)': 'Glaser (Red Seal)',
  'Floorcovering Installer (Red Seal)': 'Bodenleger (Red Seal)',
  'Tilesetter (Red Seal)': 'Fliesenleger (Red Seal)',
  'Landscape Horticulturist (Red Seal)': 'Landschaftsgärtner (Red Seal)',
  'Pesticide applicator': 'Pflanzenschutz-Sachkunde',
  Chainsaw: 'Motorsäge',
  'Hazmat handling': 'Umgang mit Gefahrstoffen',
  'Scaffold Erector': 'Gerüstbauer',
  'Scaffold Inspector': 'Gerüstprüfer',
  'Elevating Devices Mechanic': 'Aufzugsmonteur',
  'Sprinkler Fitter (Red Seal)': 'Sprinklermonteur (Red Seal)',
  'PV / Solar installer (NABCEP)': 'Solarmonteur (NABCEP)',
  'Powerline Technician (Red Seal)': 'Freileitungsmonteur (Red Seal)',
  'Live-line / hot': 'Arbeiten unter Spannung',
  'Bucket truck': 'Hubarbeitsbühne auf Lkw',
  'Tower climbing & rescue': 'Turmklettern und Rettung',
  'ISA Certified Arborist': 'Baumpfleger (ISA)',
  'Aerial rescue': 'Rettung aus der Höhe',
  'Licensed Locksmith': 'Schlüsseldienst mit Zulassung',
  'Automotive Service Tech (Red Seal)': 'Kfz-Mechaniker (Red Seal)',
  'Heavy Duty / Diesel (Red Seal)': 'Baumaschinen- und Dieselmechaniker (Red Seal)',
  'Appliance Service Tech (Red Seal)': 'Hausgerätetechniker (Red Seal)',
  'Structural pest control': 'Schädlingsbekämpfung in Gebäuden',
  'Infection prevention / cleaning': 'Hygiene und Infektionsschutz',
  'Fall Protection / Working at Heights': 'Absturzsicherung / Arbeiten in der Höhe',
  Forklift: 'Gabelstapler',
  'Aerial / Scissor Lift (AWP)': 'Hubarbeitsbühne',
  'Lockout / Tagout': 'Sichern gegen Wiedereinschalten',
  'H2S Alive': 'H2S Alive',
  'Traffic Control / Flagger': 'Verkehrssicherung',
  'Fire Watch': 'Brandwache',
  'Respirator Fit Test': 'Dichtsitzprüfung der Atemmaske',
  'TDG (Dangerous Goods)': 'Gefahrguttransport (TDG)',
  'Safe Work Permit': 'Arbeitserlaubnisschein',
  'FSR (electrical)': 'FSR (Elektro)',
  'Refrig / F-gas': 'Kältemittel / F-Gase',
  Backflow: 'Rückfluss',

  // Money, estimates and expenses
  'General Contractor (all trades)': 'Generalunternehmer (alle Gewerke)',
  Framer: 'Zimmerer',
  'Cabinet / millwork': 'Möbel- und Innenausbau',
  Boilermaker: 'Kesselbauer',
  Insulator: 'Isolierer',
  Glazier: 'Glaser',
  Scaffolder: 'Gerüstbauer',
  Arborist: 'Baumpfleger',
  Locksmith: 'Schlüsseldienst',
  "{0} This can't be undone.": '{0} Das lässt sich nicht rückgängig machen.',
  'Hours and pay rates could not be loaded, so no figures are shown.':
    'Stunden und Lohnsätze konnten nicht geladen werden, darum steht hier nichts.',
  'Unbilled time and rates could not be loaded, so nothing is shown and invoicing is disabled.':
    'Offene Stunden und Sätze konnten nicht geladen werden. Darum steht hier nichts, und abrechnen geht jetzt nicht.',
  'The forecast could not be loaded, so no figures are shown.':
    'Die Vorschau konnte nicht geladen werden, darum steht hier nichts.',
  'Your crew could not be loaded.': 'Ihr Team konnte nicht geladen werden.',
  'Your projects could not be loaded: {0}': 'Ihre Projekte konnten nicht geladen werden: {0}',
  'Link copied': 'Link kopiert',
  'Press Ctrl+C to copy.': 'Zum Kopieren Strg+C drücken.',
  'Email sent to {0}': 'E-Mail an {0} gesendet',
  'The email to {0} leaves as soon as the mail service takes it.':
    'Die E-Mail an {0} geht hinaus, sobald der Maildienst sie annimmt.',
  'Send failed: {0}': 'Nicht gesendet: {0}',
  "Enter the recipient's email above first.": 'Geben Sie zuerst oben die E-Mail-Adresse des Empfängers ein.',
  'Hand the phone to your customer to pay by card now — or send them the secure link below.':
    'Geben Sie dem Kunden das Handy, um gleich mit Karte zu zahlen, oder schicken Sie ihm den sicheren Link.',
  'Creating invoice…': 'Rechnung wird erstellt…',
  'Creating draft invoice…': 'Rechnungsentwurf wird erstellt…',
  "Couldn't create invoice: {0}": 'Die Rechnung wurde nicht erstellt: {0}',
  "Couldn't create the invoice: {0}": 'Die Rechnung wurde nicht erstellt: {0}',
  "Couldn't invoice: {0}": 'Nicht abgerechnet: {0}',
  'Draft invoice {0} created — review it under Invoices, then send.':
    'Rechnungsentwurf {0} erstellt. Prüfen Sie ihn unter „Rechnungen“ und senden Sie ihn dann.',
  'Draft invoice {0} created ✓ — review & send it from Invoices.':
    'Rechnungsentwurf {0} erstellt ✓ Prüfen und senden Sie ihn unter „Rechnungen“.',
  'Draft invoice {0} created ✓ — edit & send it.': 'Rechnungsentwurf {0} erstellt ✓ Jetzt anpassen und senden.',
  'Invoice {0} created': 'Rechnung {0} erstellt',
  'Invoice saved': 'Rechnung gespeichert',
  'Invoice updated': 'Rechnung geändert',
  'Update invoice': 'Rechnung ändern',
  'Choose an account.': 'Wählen Sie ein Konto.',
  "Enter the customer name you're billing.": 'Geben Sie an, wer die Rechnung bekommt.',
  'Add at least one line item with a description before you save this invoice.':
    'Die Rechnung braucht mindestens eine Position mit Beschreibung.',
  'Prices or taxes have changed meanwhile: this invoice comes to {0} now.':
    'Preise oder Steuern haben sich inzwischen geändert: Die Rechnung macht jetzt {0}.',
  'Prices or taxes have changed meanwhile: this estimate comes to {0} now.':
    'Preise oder Steuern haben sich inzwischen geändert: Das Angebot macht jetzt {0}.',
  'Press Save again.': 'Drücken Sie noch einmal auf „Speichern“.',
  "New item — it'll be added to your catalog when you save.":
    'Neuer Artikel. Er kommt beim Speichern in Ihren Katalog.',
  'Copy {0} as a new draft?': '{0} als neuen Entwurf kopieren?',
  'Action failed: {0}': 'Das hat nicht geklappt: {0}',
  'Mark {0} unpaid?': '{0} als unbezahlt kennzeichnen?',
  'Payments in its history stay, and count towards what is left to pay.':
    'Gebuchte Zahlungen bleiben und zählen weiter.',
  'The invoice stays paid: its payments cover it.': 'Die Rechnung bleibt bezahlt: Ihre Zahlungen decken sie.',
  'If one never came, open the invoice and remove it there.':
    'Kam eine davon nie an, öffnen Sie die Rechnung und entfernen Sie sie dort.',
  "This can't be undone — any recorded payments are removed with it.":
    'Das lässt sich nicht rückgängig machen. Gebuchte Zahlungen werden mit gelöscht.',
  'Mark {0} as sent?': '{0} als gesendet kennzeichnen?',
  "You can record payments once it's sent.": 'Zahlungen können Sie buchen, sobald sie gesendet ist.',
  'Sent ✓ — open the share link to send it to your customer now?': 'Gesendet ✓ Jetzt den Link für den Kunden öffnen?',
  'Send the invoice before recording a payment.': 'Senden Sie die Rechnung, bevor Sie eine Zahlung buchen.',
  "Couldn't record the payment: {0}": 'Die Zahlung wurde nicht gebucht: {0}',
  "Couldn't update the payment: {0}": 'Die Zahlung wurde nicht geändert: {0}',
  "Couldn't delete the payment: {0}": 'Die Zahlung wurde nicht gelöscht: {0}',
  'Correct a recorded payment on {0}.': 'Eine gebuchte Zahlung zu {0} berichtigen.',
  'The invoice balance updates to match.': 'Der offene Betrag der Rechnung ändert sich mit.',
  'Enter 0 or a positive amount.': 'Geben Sie 0 oder einen positiven Betrag ein.',
  "Amount received can't exceed the invoice total ({0}).":
    'Mehr als die Rechnung ausmacht ({0}), kann nicht eingegangen sein.',
  'Correct this payment': 'Diese Zahlung berichtigen',
  'Remove this payment': 'Diese Zahlung entfernen',
  'Printable receipt': 'Quittung zum Drucken',
  'This invoice has no receipt.': 'Zu dieser Rechnung gibt es keine Quittung.',
  'This invoice no longer exists.': 'Diese Rechnung gibt es nicht mehr.',
  'This estimate no longer exists.': 'Dieses Angebot gibt es nicht mehr.',
  'It no longer exists.': 'Es gibt sie nicht mehr.',
  'Reload the page.': 'Laden Sie die Seite neu.',
  'This invoice could not be opened: {0}': 'Diese Rechnung ließ sich nicht öffnen: {0}',
  'This estimate could not be opened: {0}': 'Dieses Angebot ließ sich nicht öffnen: {0}',
  'This expense could not be opened: {0}': 'Diese Ausgabe ließ sich nicht öffnen: {0}',
  'Edit {0}? It was already sent to the client.': '{0} bearbeiten? Der Kunde hat sie schon.',
  'Reminder emailed to {0}': 'Mahnung an {0} gesendet',
  '{0} Which customer email should the reminder go to?':
    '{0} An welche E-Mail-Adresse des Kunden soll die Mahnung gehen?',
  'Invoice {0} has been paid by now, so nobody was reminded.':
    'Rechnung {0} ist inzwischen bezahlt, darum wurde niemand gemahnt.',
  'Edit estimate {0}': 'Angebot {0} bearbeiten',
  'Update estimate': 'Angebot ändern',
  'Estimate saved ✓ — share the link from the list below.':
    'Angebot gespeichert ✓ Den Link für den Kunden finden Sie unten in der Liste.',
  'Estimate updated': 'Angebot geändert',
  'Editing {0} — change anything and click Update.':
    '{0} wird bearbeitet. Ändern Sie, was Sie möchten, und speichern Sie.',
  'Add at least one catalog item before you save this estimate.':
    'Das Angebot braucht mindestens einen Artikel aus dem Katalog.',
  'Pick an account (client) first.': 'Wählen Sie zuerst ein Konto (Kunde).',
  'A deposit is between 0 and 100 percent.': 'Eine Anzahlung liegt zwischen 0 und 100 Prozent.',
  'Duplicate estimate {0} as a new draft?': 'Angebot {0} als neuen Entwurf kopieren?',
  'Draft estimate {0} created ✓ — edit & send it.': 'Angebotsentwurf {0} erstellt ✓ Jetzt anpassen und senden.',
  'This estimate has multiple options — pick the one to invoice.':
    'Dieses Angebot hat mehrere Varianten. Wählen Sie die, die abgerechnet wird.',
  'Create an invoice from {0} ({1})?': 'Aus {0} ({1}) eine Rechnung erstellen?',
  'Enter a percent between 1 and 100.': 'Geben Sie einen Prozentsatz von 1 bis 100 ein.',
  "Couldn't create the deposit invoice: {0}": 'Die Anzahlungsrechnung wurde nicht erstellt: {0}',
  'Bill deposit': 'Anzahlung berechnen',
  'Create a work order from {0}?': 'Aus {0} einen Arbeitsauftrag erstellen?',
  'Your crew gets the scope to complete on site (no prices).':
    'Ihr Team bekommt, was auf der Baustelle zu tun ist, ohne Preise.',
  'The estimate stays linked.': 'Das Angebot bleibt verknüpft.',
  'Expense added': 'Ausgabe hinzugefügt',
  'Expense updated': 'Ausgabe geändert',
  'Edit expense': 'Ausgabe bearbeiten',
  'Update expense': 'Ausgabe ändern',
  'Add a category (what the expense is for) before saving.':
    'Geben Sie vor dem Speichern an, wofür die Ausgabe war (Kategorie).',
  'Nothing was saved: this expense has been deleted, or you may not change it.':
    'Nichts gespeichert: Die Ausgabe ist gelöscht, oder Sie dürfen sie nicht ändern.',
  'Nothing was saved: it has been deleted, or you may not change it.':
    'Nichts gespeichert: Der Eintrag ist gelöscht, oder Sie dürfen ihn nicht ändern.',
  'Receipt upload failed: {0}': 'Der Beleg wurde nicht hochgeladen: {0}',
  'Allow pop-ups to see receipts.': 'Erlauben Sie Pop-ups, um Belege zu sehen.',
  'Allow pop-ups to see files.': 'Erlauben Sie Pop-ups, um Dateien zu sehen.',
  Updated: 'Geändert',
  'Receipt added': 'Quittung hinzugefügt',
  'No invoices.': 'Keine Rechnungen.',
  'No estimates.': 'Keine Angebote.',
  'No jobs yet.': 'Noch keine Aufträge.',

  // Hours, pay and the days to come
  'These hours have changed since you opened the list.':
    'Diese Stunden haben sich geändert, seit Sie die Liste geöffnet haben.',
  'Look at them again, then approve them.': 'Sehen Sie sie noch einmal an und geben Sie sie dann frei.',
  'Long shift — # h': 'Lange Schicht: # Std.',
  "This shift is over 16 hours, which usually means a missed clock-out. Approve only if it's genuinely correct — and say why (kept on the record).":
    'Diese Schicht dauert über 16 Stunden. Meist wurde das Ausstempeln vergessen. Geben Sie sie nur frei, wenn sie wirklich stimmt, und sagen Sie warum. Der Grund bleibt vermerkt.',
  'Reason for approving a #-hour shift': 'Warum sind # Stunden richtig?',
  "{0} This can't be undone — it affects the worker's hours and payroll.":
    '{0} Das lässt sich nicht rückgängig machen und ändert Stunden und Lohn.',
  'No unapproved time entries in this range.': 'In diesem Zeitraum ist nichts mehr freizugeben.',
  "Couldn't load entries: {0}": 'Die Einträge wurden nicht geladen: {0}',
  "Couldn't check the entries: {0}": 'Die Einträge ließen sich nicht prüfen: {0}',
  'Approve # time entry?': '# Zeiteintrag freigeben?',
  'Approve # time entries?': '# Zeiteinträge freigeben?',
  'No time entries to export.': 'Keine Zeiteinträge zum Exportieren.',
  'No time entries in this range to print.': 'In diesem Zeitraum gibt es nichts zu drucken.',
  'The shifts could not be read.': 'Die Schichten konnten nicht gelesen werden.',
  'Check your connection, then open this form again.':
    'Prüfen Sie die Verbindung und öffnen Sie das Formular noch einmal.',
  'No workers yet': 'Noch keine Mitarbeiter',
  'Add a worker to your team first.': 'Fügen Sie zuerst jemanden zum Team hinzu.',
  'Date, start and end are required.': 'Datum, Beginn und Ende fehlen noch.',
  'End time must be after start time.': 'Das Ende muss nach dem Beginn liegen.',
  'Time entry added ✓ (# h)': 'Zeit eingetragen ✓ (# Std.)',
  'Worker reported an injury on this shift': 'Auf dieser Schicht wurde eine Verletzung gemeldet',
  'Worker said hours are NOT accurate': 'Laut Mitarbeiter stimmen die Stunden NICHT',
  'Auto-flagged (e.g. ran past 12h)': 'Automatisch markiert (z. B. über 12 Std.)',
  'Added by the worker: {0}': 'Vom Mitarbeiter eingetragen: {0}',
  "Couldn't add the shift: {0}": 'Die Schicht wurde nicht eingetragen: {0}',
  'Only the firm owner or a manager can process payroll.':
    'Löhne bearbeiten nur der Inhaber des Büros oder ein Kundenbetreuer.',
  'Only the firm owner or a manager can edit pay.':
    'Den Lohn ändern nur der Inhaber des Büros oder ein Kundenbetreuer.',
  'Only the firm owner or a manager can change pay rates.':
    'Lohnsätze ändern nur der Inhaber des Büros oder ein Kundenbetreuer.',
  'Your pay rates could not be loaded.': 'Ihre Lohnsätze konnten nicht geladen werden.',
  'No pay rates set yet — pick a trade and save.': 'Noch keine Lohnsätze. Wählen Sie ein Gewerk und speichern Sie.',
  'Pay rates saved for {0}': 'Lohnsätze für {0} gespeichert',
  'Pay adjustments — {0}': 'Zuschläge und Abzüge: {0}',
  'Somebody changed these adjustments meanwhile.': 'Jemand hat sie inzwischen geändert.',
  'Close this and open them again.': 'Schließen Sie das Fenster und öffnen Sie es neu.',
  'No payments recorded yet.': 'Noch keine Zahlungen gebucht.',
  'No payments to export.': 'Keine Zahlungen zum Exportieren.',
  'all payments confirmed': 'alle Zahlungen bestätigt',
  'recorded by {0}': 'gebucht von {0}',
  'Pay stub emailed': 'Lohnabrechnung gesendet',
  'Receipt emailed': 'Quittung gesendet',
  "Couldn't email: {0}": 'Nicht gesendet: {0}',
  'Could not build the pay stub.': 'Die Lohnabrechnung ließ sich nicht erstellen.',
  'No payment to send a stub for yet.': 'Noch keine Zahlung, zu der es eine Abrechnung gäbe.',
  "Couldn't send the request": 'Die Anfrage wurde nicht gesendet',
  "Couldn't void": 'Nicht storniert',
  "Couldn't un-void": 'Storno nicht zurückgenommen',
  "Couldn't cancel": 'Nicht abgebrochen',
  '{0} added': '{0} hinzugefügt',
  "Couldn't add crew member: {0}": 'Die Person wurde nicht hinzugefügt: {0}',
  'Pay rate must be a positive number.': 'Der Lohnsatz muss größer als null sein.',
  'Text it to them': 'Als SMS schicken',
  "— they won't read the email": '– die E-Mail liest niemand',
  'Sent from your phone, so it arrives from a number they know.': 'Von Ihrem Handy, also von einer bekannten Nummer.',
  'Invited ✓ — emailed sign-up instructions to {0}': 'Eingeladen ✓ Die Anleitung zum Anmelden ging an {0}',
  "Invited ✓, but the email didn't send — ask them to sign up at {0} with {1}":
    'Eingeladen ✓ Die E-Mail ging aber nicht hinaus. Anmelden geht unter {0} mit {1}',
  'No workers yet.': 'Noch keine Mitarbeiter.',
  'Invite one below.': 'Laden Sie unten jemanden ein.',
  'Invite one above': 'Oben jemanden einladen',
  "Worker details saved, but the pay/salary change didn't save: {0}":
    'Die Angaben sind gespeichert, der Lohn aber nicht: {0}',
  'No résumé uploaded yet.': 'Noch kein Lebenslauf hochgeladen.',
  'Email a payment reminder to # overdue customer?': '# säumigen Kunden mahnen?',
  'Email a payment reminder to # overdue customers?': '# säumige Kunden mahnen?',
  'no email on file': 'keine E-Mail-Adresse',
  'check your email setup in Settings.': 'Prüfen Sie die E-Mail-Einstellungen.',
  'Move visit': 'Einsatz verschieben',
  'Move it': 'Verschieben',
  "Couldn't move: {0}": 'Nicht verschoben: {0}',
  "Couldn't move: the job was archived or deleted meanwhile, or you may only look here.":
    'Nicht verschoben: Der Auftrag ist inzwischen archiviert oder gelöscht, oder Sie dürfen hier nur lesen.',
  "Couldn't schedule: {0}": 'Nicht eingeplant: {0}',
  "Couldn't create the schedule: {0}": 'Der Plan wurde nicht angelegt: {0}',
  'Take this job off the schedule?': 'Diesen Auftrag aus dem Plan nehmen?',
  '{0} The job record stays; it just leaves the calendar.':
    '{0} Der Auftrag bleibt, er steht nur nicht mehr im Kalender.',
  '{0} is off the schedule.': '{0} ist aus dem Plan genommen.',
  'Nothing on this day.': 'An diesem Tag ist nichts.',
  'nobody assigned yet': 'noch niemand eingeteilt',
  'Put it back on the schedule': 'Wieder einplanen',
  'Your crew': 'Ihr Team',
  'Sent to {0}': 'Gesendet an {0}',
  'Enter a customer.': 'Geben Sie einen Kunden an.',
  'Upcoming visits stop being scheduled.': 'Weitere Einsätze werden nicht mehr geplant.',
  'No completed visits waiting to be billed.': 'Keine erledigten Einsätze zum Abrechnen.',
  'No recurring services yet.': 'Noch keine wiederkehrenden Leistungen.',
  'Add one above.': 'Legen Sie oben eine an.',
  'No completed visits yet.': 'Noch keine erledigten Einsätze.',
  'Edit recurring invoice': 'Wiederkehrende Rechnung bearbeiten',
  'Update recurring invoice': 'Wiederkehrende Rechnung ändern',
  'Save recurring invoice': 'Wiederkehrende Rechnung speichern',
  'Recurring invoice updated': 'Wiederkehrende Rechnung geändert',
  'Recurring invoice saved': 'Wiederkehrende Rechnung gespeichert',
  'Editing — change anything and click Update.': 'Ändern Sie, was Sie möchten, und speichern Sie.',
  'Create the invoice for “{0}” now and email it to the customer?':
    'Die Rechnung für „{0}“ jetzt erstellen und dem Kunden senden?',
  'This bills them immediately and advances the next run date.':
    'Das rechnet sofort ab und rückt den nächsten Termin weiter.',
  'Invoices already made from it stay.': 'Schon erstellte Rechnungen bleiben.',
  'Select some hours or materials to bill.': 'Wählen Sie Stunden oder Material zum Abrechnen aus.',
  'The connection dropped, so the invoice may not have been created.':
    'Die Verbindung brach ab, die Rechnung wurde vielleicht nicht erstellt.',
  'Press the button again: it is created only once.': 'Drücken Sie noch einmal: Sie entsteht nur einmal.',
  'Choose a client first.': 'Wählen Sie zuerst einen Kunden.',
  'This {0} has been deleted meanwhile.': 'Der Eintrag wurde inzwischen gelöscht.',
  'Documents that name it stay as they are.': 'Dokumente, in denen er steht, bleiben unverändert.',
  'No active projects right now — completed or on-hold projects are in the list below.':
    'Gerade läuft kein Projekt. Fertige und pausierte stehen unten in der Liste.',
  'Start your first project': 'Erstes Projekt anlegen',
  'Job added': 'Auftrag angelegt',
  'Project marked complete': 'Projekt abgeschlossen',
  'Change order added': 'Nachtrag hinzugefügt',
  "Couldn't approve the change order: {0}": 'Der Nachtrag wurde nicht freigegeben: {0}',
  "Couldn't create link: {0}": 'Der Link wurde nicht erstellt: {0}',
  'Upload failed: {0}': 'Nicht hochgeladen: {0}',
  Uploaded: 'Hochgeladen',
  'File is over 25MB.': 'Die Datei ist größer als 25 MB.',
  'Choose a file first.': 'Wählen Sie zuerst eine Datei.',
  'No documents yet.': 'Noch keine Dokumente.',
  'No permits yet.': 'Noch keine Genehmigungen.',
  'No purchase orders yet.': 'Noch keine Bestellungen.',
  'No submittals yet.': 'Noch keine Unterlagen zur Freigabe.',
  'No payment terms yet.': 'Noch keine Zahlungsziele.',
  'Tax added': 'Steuer hinzugefügt',
  'Term added': 'Zahlungsziel hinzugefügt',
  'Category added': 'Kategorie hinzugefügt',
  'Already in the list.': 'Steht schon in der Liste.',
  'Lock cleared': 'Sperre aufgehoben',
  'Books locked on/before {d}': 'Bücher bis {d} gesperrt',
  'The books are locked up to {d}, so this counts on a later day.':
    'Die Bücher sind bis {d} gesperrt, darum zählt das an einem späteren Tag.',
  'Choose a day after {d}.': 'Wählen Sie einen Tag nach dem {d}.',
  'Too expensive': 'Zu teuer',
  'Not using it enough': 'Zu selten benutzt',
  'Missing features I needed': 'Mir fehlten Funktionen',
  'Switched to another tool': 'Zu einem anderen Programm gewechselt',
  'Business closed or paused': 'Betrieb geschlossen oder pausiert',
  'Your subscription was canceled.': 'Ihr Abonnement ist gekündigt.',
  'Mind telling us why?': 'Sagen Sie uns, warum?',
  'It genuinely helps us improve.': 'Das hilft uns, besser zu werden.',
  'No adjustments — this worker is paid gross. Add vacation pay, dues, an advance recovery, a bonus…':
    'Keine Abzüge oder Zuschläge: Hier wird brutto ausgezahlt. Urlaubsgeld, Beiträge, Vorschuss, Prämie… hinzufügen',
  "The shift wasn't approved, because it could not be checked. Nothing has changed — try again.":
    'Die Schicht wurde nicht freigegeben, weil sie sich nicht prüfen ließ. Nichts hat sich geändert. Versuchen Sie es noch einmal.',
  "The shift wasn't approved, because its length could not be checked. Nothing has changed — try again.":
    'Die Schicht wurde nicht freigegeben, weil sich ihre Länge nicht prüfen ließ. Nichts hat sich geändert. Versuchen Sie es noch einmal.',
  "They won't log in — you'll track their hours from the office. You can invite them to the app later.":
    'Die Person meldet sich nicht an. Sie tragen ihre Stunden im Büro ein. Zur App einladen können Sie sie später.',
  '✓ Sent # reminder.': '✓ # Mahnung gesendet.',
  '✓ Sent # reminders.': '✓ # Mahnungen gesendet.',
  "✓ Sent # reminder · # couldn't send.": '✓ # Mahnung gesendet, # nicht.',
  "✓ Sent # reminders · # couldn't send.": '✓ # Mahnungen gesendet, # nicht.',
  'These are the shifts of the whole crew, not only of {0}.':
    'Das sind die Schichten des ganzen Teams, nicht nur die von {0}.',
  'The worker is asked to sign again.': 'Der Mitarbeiter wird um eine neue Unterschrift gebeten.',
  'This entry was manually adjusted by the office.': 'Diesen Eintrag hat das Büro geändert.',
  'The worker added this shift afterwards. It counts in hours and pay once you approve it.':
    'Diese Schicht wurde nachgetragen. Sie zählt bei Stunden und Lohn, sobald Sie sie freigeben.',
  'The worker asked the office to fix this shift. Tap ✏️ Edit to correct it — that resolves the flag.':
    'Der Mitarbeiter bittet um eine Korrektur. Mit ✏️ „Bearbeiten“ berichtigen Sie die Schicht, und die Markierung verschwindet.',
  'What was asked and answered about this shift': 'Fragen und Antworten zu dieser Schicht',
  'Worker notes / adjustment reasons': 'Notizen und Gründe für Änderungen',
  'Gross → Net:': 'Brutto → Netto:',
  'The pay adjustments could not be read: {0}': 'Zuschläge und Abzüge konnten nicht gelesen werden: {0}',
  'Add or deduct': 'Zuschlag oder Abzug',
  'Add +': 'Zuschlag +',
  'Deduct −': 'Abzug −',
  'e.g. Vacation pay': 'z. B. Urlaubsgeld',
  'Quick-add {0} deductions (you enter the % or amount):':
    'Abzüge für {0} schnell hinzufügen (Satz oder Betrag geben Sie ein):',
  'No payments recorded for {0} yet': 'Für {0} ist noch keine Zahlung gebucht',
  'That payment could not be read: {0}': 'Die Zahlung konnte nicht gelesen werden: {0}',
  'Money-back request sent ✓ — {0} will see it in their app and can confirm the return.':
    'Rückforderung gesendet ✓ {0} sieht sie in der App und kann die Rückzahlung bestätigen.',
  'You need at least two worker/payment records to merge.': 'Zum Zusammenführen braucht es mindestens zwei Einträge.',
  "Couldn't merge: {0}": 'Nicht zusammengeführt: {0}',
  "Couldn't connect the login: {0}": 'Die Anmeldung wurde nicht verbunden: {0}',
  "This worker has payments but no login email on file, so their app can't match them and shows $0 paid. Use Actions → Connect worker's login.":
    'Hier gibt es Zahlungen, aber keine E-Mail-Adresse zum Anmelden. Darum zeigt die App der Person $0. Verbinden Sie die Anmeldung unter „Aktionen“.',
  'Inactive worker who is still owed money': 'Nicht mehr dabei, aber noch Lohn offen',
  'login not linked': 'Anmeldung nicht verbunden',
  'Saved ✓ It holds from today on.': 'Gespeichert ✓ Gilt ab heute.',
  'Saved ✓ It holds from {d} on.': 'Gespeichert ✓ Gilt ab {d}.',
  'What was worked since then is worked out anew, also where it has been paid.':
    'Was seitdem gearbeitet wurde, wird neu berechnet, auch wenn es schon bezahlt ist.',
  'What was worked before stays.': 'Was davor gearbeitet wurde, bleibt.',
  'What was earned before stays.': 'Was davor verdient wurde, bleibt.',
  'A salary changes with the next pay period.': 'Ein Gehalt ändert sich mit dem nächsten Abrechnungszeitraum.',
  'To correct a mistake, choose an earlier day.': 'Um einen Fehler zu berichtigen, wählen Sie einen früheren Tag.',
  'Resolve before paying.': 'Vor dem Auszahlen klären.',
  'They are not counted until you say when the work was over.':
    'Sie zählen erst, wenn Sie das Ende der Arbeit angeben.',
  'Exclude warehouse shift': 'Lagerschicht ausschließen',
  'Nothing to resolve.': 'Nichts zu klären.',
  'Pick who worked this shift, then Assign.': 'Wählen Sie, wer gearbeitet hat, und weisen Sie die Schicht zu.',
  "The shift stays on record; it just won't be paid. Say why.":
    'Die Schicht bleibt vermerkt, wird aber nicht bezahlt. Sagen Sie warum.',
  'Warehouse shifts to come are not owed any more.': 'Künftige Lagerschichten werden nicht mehr geschuldet.',
  'Your rate card has changed meanwhile: it says {0} now.':
    'Ihr Lohnsatz hat sich inzwischen geändert: Er beträgt jetzt {0}.',
  'Press the button again.': 'Drücken Sie noch einmal.',
  "Add a field worker who doesn't use the app — no email or signup needed.":
    'Jemanden hinzufügen, der die App nicht nutzt. Ohne E-Mail und Anmeldung.',
  Terminated: 'Ausgeschieden',
  'On Leave': 'Abwesend',
  "The customer's link could not be saved, so nothing was sent.":
    'Der Link für den Kunden wurde nicht gespeichert, darum ging nichts hinaus.',
  'Nothing was saved: somebody else has changed the amounts of this invoice meanwhile.':
    'Nichts gespeichert: Jemand anderes hat inzwischen die Beträge dieser Rechnung geändert.',
  'Nothing was saved: this estimate has been changed, billed or answered meanwhile.':
    'Nichts gespeichert: Das Angebot wurde inzwischen geändert, abgerechnet oder beantwortet.',
  'Open it again from the list and make your change there.':
    'Öffnen Sie den Eintrag neu aus der Liste und ändern Sie ihn dort.',
  'The receipt could not be opened.': 'Der Beleg ließ sich nicht öffnen.',
  'This estimate was already shared with the customer.': 'Dieses Angebot hat der Kunde schon.',
  'With other lines, terms or prices the customer has to accept it again.':
    'Mit anderen Positionen, Bedingungen oder Preisen muss der Kunde neu annehmen.',
  "Couldn't duplicate: {0}": 'Nicht kopiert: {0}',
  "Couldn't create the work order: {0}": 'Der Arbeitsauftrag wurde nicht erstellt: {0}',
  "Couldn't delete: {0}": 'Nicht gelöscht: {0}',
  "Who you're quoting": 'Für wen das Angebot ist',
  "Who you're billing": 'Wer die Rechnung bekommt',
  'What this quote is for': 'Wofür das Angebot ist',
  'Pick a catalog item…': 'Artikel aus dem Katalog…',
  'Your cost vs. price — office only, never shown to the customer':
    'Ihre Kosten und Ihr Preis. Nur fürs Büro, der Kunde sieht das nie',

  // Warehouse, deliveries and orders
  'No warehouse yet': 'Noch kein Lager',
  'Pick the warehouse to send from.': 'Wählen Sie das Lager, von dem geliefert wird.',
  'Add at least one item with a quantity.': 'Fügen Sie mindestens einen Artikel mit Menge hinzu.',
  'Pick a job site.': 'Wählen Sie eine Baustelle.',
  'Enter a customer name.': 'Geben Sie einen Kundennamen ein.',
  "Couldn't create: {0}": 'Nicht angelegt: {0}',
  'Couldn’t create: {0}': 'Nicht angelegt: {0}',
  'What you entered before was created after all. Look at it in the list, then create only what is missing.':
    'Ihre vorige Eingabe wurde doch angelegt. Sehen Sie in der Liste nach und legen Sie nur an, was noch fehlt.',
  'Delivery created': 'Lieferung angelegt',
  'Left by the driver:': 'Vom Fahrer notiert:',
  "Action needed unless you've already recorded it: these goods are still counted as issued.":
    'Zu erledigen, falls noch nicht gebucht: Diese Ware gilt weiter als ausgegeben.',
  'Reason given: {0}.': 'Angegebener Grund: {0}.',
  "They left {0}'s stock at dispatch.": 'Sie ging beim Losschicken aus dem Bestand von {0}.',
  "They left {0}'s stock at dispatch and their cost is on the job.":
    'Sie ging beim Losschicken aus dem Bestand von {0}, und ihre Kosten stehen beim Auftrag.',
  'Nothing is put back automatically.': 'Nichts wird von selbst zurückgebucht.',
  'When you know where the goods physically are, record it under Warehouse → Record movement:':
    'Sobald Sie wissen, wo die Ware ist, buchen Sie es unter Lager → Bewegung buchen:',
  'Return from job': 'Rückgabe vom Auftrag',
  'puts the stock back and takes the cost off the job.': 'bucht die Ware zurück und nimmt die Kosten vom Auftrag.',
  'at the location they came back to.': 'an dem Ort, an den sie zurückkam.',
  'Picked count for {0}': 'Kommissionierte Menge: {0}',
  'shipped short from #': 'unvollständig geliefert, geplant waren #',
  'shipped short from #: {1}': 'unvollständig geliefert, geplant waren #: {1}',
  'The delivery is gone.': 'Diese Lieferung gibt es nicht mehr.',
  'Picked count': 'Kommissionierte Menge',
  'enter a count of 0 or more.': 'geben Sie eine Menge ab 0 ein.',
  "this item couldn't be found.": 'dieser Artikel war nicht zu finden.',
  'The screen now shows what is saved.': 'Angezeigt wird jetzt, was gespeichert ist.',
  'Only # of # were picked.': 'Nur # von # wurden kommissioniert.',
  'Shipping short changes this line to # and records the original #, your reason, and who did it.':
    'Die Zeile steht dann auf #. Festgehalten werden die ursprünglichen #, Ihr Grund und wer es war.',
  'Dispatch will then issue #.': 'Beim Losschicken werden dann # ausgegeben.',
  'e.g. only 7 in stock': 'z. B. nur 7 auf Lager',
  'Give a reason.': 'Geben Sie einen Grund an.',
  'Ship #': '# liefern',
  'It was already dispatched, so the stock stays issued until you record where the goods are (Warehouse → Record movement).':
    'Sie ist schon unterwegs: Der Bestand bleibt ausgegeben, bis Sie buchen, wo die Ware ist (Lager → Bewegung buchen).',
  'Nothing has been issued yet.': 'Es wurde noch nichts ausgegeben.',
  'Cancel this delivery?': 'Diese Lieferung stornieren?',
  'Keep it': 'Behalten',
  'Dispatch now?': 'Jetzt losschicken?',
  'This issues the picked quantities out of {0}.': 'Die kommissionierten Mengen werden aus {0} ausgegeben.',
  'somebody changed, sent or deleted this order meanwhile, or you may only look here.':
    'jemand hat diese Bestellung inzwischen geändert, gesendet oder gelöscht, oder Sie dürfen hier nur lesen.',
  'Close this and open it again from the list.': 'Schließen Sie das Fenster und öffnen Sie es aus der Liste neu.',
  'somebody else changed this order meanwhile, or you may only look here.':
    'jemand anderes hat diese Bestellung inzwischen geändert, oder Sie dürfen hier nur lesen.',
  'somebody else changed this work order meanwhile, or you may only look here.':
    'jemand anderes hat diesen Arbeitsauftrag inzwischen geändert, oder Sie dürfen hier nur lesen.',
  'Go back to the list and open it again.': 'Gehen Sie zurück zur Liste und öffnen Sie es neu.',
  'Edit purchase order {0}': 'Bestellung {0} bearbeiten',
  'Add at least one line item.': 'Fügen Sie mindestens eine Position hinzu.',
  'Add at least one line.': 'Fügen Sie mindestens eine Position hinzu.',
  'Choose a supplier or type a vendor name.': 'Wählen Sie einen Lieferanten oder geben Sie einen Namen ein.',
  'Saved as a draft': 'Als Entwurf gespeichert',
  "The order's lines did NOT save ({0}). Nothing was changed — the order still has the lines it had before.{1}":
    'Die Positionen der Bestellung wurden NICHT gespeichert ({0}). Nichts wurde geändert, die Bestellung hat noch ihre alten Positionen.{1}',
  'It was NOT sent to the supplier.': 'Sie wurde NICHT an den Lieferanten gesendet.',
  '“{0}” stays: it has stock, movements or orders.': '„{0}“ bleibt: Es gibt Bestand, Bewegungen oder Bestellungen.',
  "Couldn't remove it: {0}": 'Entfernen hat nicht geklappt: {0}',
  'No materials yet — add your common items above.': 'Noch kein Material – tragen Sie oben ein, was Sie oft brauchen.',
  'No materials yet.': 'Noch kein Material.',
  'Stock levels could not be checked, so no shortage warning is shown here. This is not an all-clear — reload before relying on it.':
    'Der Bestand ließ sich nicht prüfen, darum steht hier keine Warnung. Das ist keine Entwarnung – laden Sie neu, bevor Sie sich darauf verlassen.',
  "Couldn't queue reorder: {0}": 'Bestellung nicht vorgemerkt: {0}',
  "Couldn't queue the order: {0}": 'Bestellung nicht vorgemerkt: {0}',
  queued: 'vorgemerkt',
  'Ask for more of it': 'Nachbestellen',
  'this order is gone.': 'diese Bestellung gibt es nicht mehr.',
  'Somebody may have deleted it meanwhile.': 'Vielleicht hat sie inzwischen jemand gelöscht.',
  'Ordered ✓ — cost posted to expenses.': 'Bestellt ✓ Die Kosten stehen in den Ausgaben.',
  "Ordered — but the expense didn't post{0}. You can add it under Expenses. Leave the job empty there: what was ordered for it counts by itself.":
    'Bestellt, aber die Ausgabe wurde nicht gebucht{0}. Sie können sie unter „Ausgaben“ eintragen. Lassen Sie den Auftrag dort leer: Was für ihn bestellt ist, zählt schon.',
  'the job': 'den Auftrag',
  "Couldn't open the form: {0}": 'Das Formular ließ sich nicht öffnen: {0}',
  'Delete this draft purchase order?': 'Diesen Bestellentwurf löschen?',
  'Send this purchase order?': 'Diese Bestellung senden?',
  '{0} It will be marked ordered and its cost posted to expenses / job costing.':
    '{0} Sie gilt dann als bestellt, und ihre Kosten gehen in die Ausgaben und zum Auftrag.',
  '▲ # vs ordered (#)': '▲ # gegenüber der Bestellung (#)',
  '▼ # vs ordered (#)': '▼ # gegenüber der Bestellung (#)',
  'Where {0} goes': 'Wohin {0} kommt',
  'Quantity of {0} now': 'Menge jetzt: {0}',
  '{0} in one {1} of {2}': '{0} je {1}: {2}',
  'Unit cost of {0}': 'Stückkosten: {0}',
  'No location': 'Kein Lagerort',
  '# line{1} need{2} a decision — into stock, or direct to the job?':
    'Bei # [Position|Positionen] fehlt die Entscheidung: ins Lager oder direkt zum Auftrag?',
  "Couldn't save the choice: {0}": 'Die Auswahl wurde nicht gespeichert: {0}',
  'Enter a quantity on at least one line.': 'Geben Sie bei mindestens einer Position eine Menge ein.',
  '# line(s) into stock': '# [Position|Positionen] ins Lager',
  '# direct line(s) confirmed to {1}': '# [Position|Positionen] direkt geliefert: {1}',
  'order fully received.': 'Bestellung vollständig eingegangen.',
  'the order stays open for the rest.': 'für den Rest bleibt die Bestellung offen.',
  '{0}: correct its cost under Expenses.': '{0}: Berichtigen Sie die Kosten unter „Ausgaben“.',
  'Some lines failed: {0}': 'Einige Positionen gingen nicht: {0}',
  '“{0}” is kept in {1}. Enter how much of that is in one {2}.':
    '„{0}“ wird in {1} geführt. Geben Sie ein, wie viel davon auf 1 {2} kommt.',
  'add a warehouse location first (Warehouse › Add location)':
    'legen Sie zuerst einen Lagerort an (Lager › Lagerort anlegen)',
  'last actioned by {0}': 'zuletzt bearbeitet von {0}',
  'Last actioned by {0}': 'Zuletzt bearbeitet von {0}',
  'Delivery slip received': 'Lieferschein eingegangen',
  'proof for this material order': 'Nachweis für diese Materialbestellung',
  'Last paid # on {d}': 'Zuletzt # bezahlt am {d}',
  'Last paid # — {1} on {d}': 'Zuletzt # bezahlt bei {1} am {d}',
  'under Expenses it still stands with #.': 'unter „Ausgaben“ steht sie noch mit #.',
  'Correct it there.': 'Berichtigen Sie es dort.',
  "Couldn't reject it: {0}": 'Ablehnen hat nicht geklappt: {0}',
  'Reject this material request?': 'Diese Materialanforderung ablehnen?',
  'Reject this work order?': 'Diesen Arbeitsauftrag ablehnen?',
  '{0} The field crew will see it was declined.': '{0} Das Team auf der Baustelle sieht die Ablehnung.',
  'Ordering…': 'Bestellung läuft…',
  "Couldn't order: {0}": 'Nicht bestellt: {0}',
  'Ordered by {0}': 'Bestellt von {0}',
  '# posted to expenses': '# in den Ausgaben gebucht',
  'job cost counts when lines are confirmed or stock is issued':
    'beim Auftrag zählt es, wenn Positionen bestätigt oder Bestand ausgegeben wird',
  'Thinking…': 'Ich denke nach…',
  "The inventory assistant isn't enabled yet — deploy the inventory-ai function to turn it on.":
    'Der Lagerassistent ist noch nicht eingeschaltet. Dazu muss die Funktion inventory-ai laufen.',
  "Couldn't reach the assistant: {0}": 'Der Assistent ist nicht erreichbar: {0}',
  'Enter a quantity.': 'Geben Sie eine Menge ein.',
  "Your count wasn't saved, because the stock couldn't be read. Try again when there is signal.":
    'Ihre Zählung wurde nicht gespeichert, weil der Bestand nicht abrufbar war. Versuchen Sie es, wenn wieder Empfang da ist.',
  'No change to make.': 'Es gibt nichts zu ändern.',
  'Pick the job the material is coming back from.': 'Wählen Sie den Auftrag, von dem das Material zurückkommt.',
  'There are more. Type a name above to find one of them.':
    'Es gibt noch mehr. Geben Sie oben einen Namen ein, um sie zu finden.',
  'Purchase-order lines on this job still need an into-stock / direct-to-job decision (Material orders › Receive)':
    'Bei Bestellungen für diesen Auftrag fehlt noch die Entscheidung: ins Lager oder direkt zum Auftrag (Materialbestellungen)',
  '# to decide': '# zu entscheiden',
  'what you entered before was saved after all.': 'Ihre vorige Eingabe wurde doch gespeichert.',
  'Look at it under “Recent movements”, then save only what is still missing.':
    'Sehen Sie unter „Letzte Bewegungen“ nach und speichern Sie nur, was noch fehlt.',
  'No stock at this location yet — receive some above, or transfer it in.':
    'An diesem Ort liegt noch nichts. Buchen Sie oben einen Eingang oder lagern Sie um.',
  'Extracting vendor & total — a few seconds.': 'Lieferant und Summe werden gelesen – ein paar Sekunden.',
  'PO / invoice #': 'Bestell- / Rechnungsnr.',
  'Check the details, pick the job, and it lands in the Costing queue for approval.':
    'Prüfen Sie die Angaben und wählen Sie den Auftrag. Freigegeben wird dann unter „Kosten“.',
  'pick a job': 'Auftrag wählen',
  'Pick a job.': 'Wählen Sie einen Auftrag.',
  'Checking prices against your history…': 'Preise werden mit früheren verglichen…',
  '# price increase{1} vs your history': '# [Preis ist|Preise sind] höher als früher',
  '# part{1} not in your catalog': '# [Teil fehlt|Teile fehlen] in Ihrem Katalog',
  '# known part{1} not in your catalog yet': '# [bekanntes Teil fehlt|bekannte Teile fehlen] noch in Ihrem Katalog',
  'known part': 'bekanntes Teil',
  'Line-item price check — all in line with history': 'Preise geprüft: alle wie früher',
  'No movements yet.': 'Noch keine Bewegungen.',
  'Add a location first.': 'Legen Sie zuerst einen Lagerort an.',
  'cost added to the job; the office reviews it under Costing.':
    'Kosten stehen beim Auftrag; das Büro prüft sie unter „Kosten“.',
  "the job's material cost is reduced.": 'die Materialkosten des Auftrags sinken.',
  '{0} No cost will post to the job.': '{0} Dem Auftrag werden keine Kosten belastet.',
  'Tick the requests you want to approve first (or use Select all).':
    'Haken Sie zuerst an, was Sie genehmigen möchten (oder „Alle auswählen“).',
  'Tick the requests you want to reject first (or use Select all).':
    'Haken Sie zuerst an, was Sie ablehnen möchten (oder „Alle auswählen“).',
  'Receipt requests post to their job; material requests are only marked reviewed.':
    'Belege werden dem Auftrag belastet; Materialanforderungen gelten nur als geprüft.',
  'No cost will post.': 'Es werden keine Kosten gebucht.',
  'Approve # request{1}?': '# [Anfrage|Anfragen] genehmigen?',
  'Reject # request{1}?': '# [Anfrage|Anfragen] ablehnen?',
  "Couldn't batch-approve: {0}": 'Genehmigen hat nicht geklappt: {0}',
  "Couldn't batch-reject: {0}": 'Ablehnen hat nicht geklappt: {0}',
  'No receipt image stored for this request.': 'Zu dieser Anfrage ist kein Beleg gespeichert.',
  'Pushes this job over its estimate / contract budget':
    'Bringt diesen Auftrag über das Budget aus Angebot oder Vertrag',
  'over budget': 'über Budget',
  'Nothing needs buying right now — every shortage can be covered by an internal transfer, or stock is above its reorder level.':
    'Zurzeit ist nichts zu kaufen: Umlagern deckt jeden Mangel, oder der Bestand reicht.',
  'Each is a draft in your Material orders queue. Emailing a supplier opens your mail app — nothing sends on its own.':
    'Alle liegen als Entwurf unter „Materialbestellungen“. Beim Anschreiben öffnet sich Ihr Mailprogramm; von selbst geht nichts hinaus.',
  'add an email to this supplier to send': 'zum Senden fehlt die E-Mail-Adresse des Lieferanten',
  'assign a supplier to these materials to email': 'zum Senden fehlt diesem Material ein Lieferant',
  'Unassigned (no supplier set)': 'Ohne Lieferant',
  'Show all # movements': 'Alle # Bewegungen zeigen',
  "Couldn't mark reviewed: {0}": 'Nicht als geprüft markiert: {0}',
  'No warehouse crew yet — add someone above.': 'Noch niemand im Lagerteam – fügen Sie oben jemanden hinzu.',
  "{0} Past shifts stay with them for payroll. New shifts on this row can't be paid until you choose a Team person again.":
    '{0} Bisherige Schichten bleiben dort für den Lohn. Neue lassen sich erst bezahlen, wenn wieder eine Person gewählt ist.',
  "Couldn't unlink: {0}": 'Nicht gelöst: {0}',
  '{0} Their past shifts stay on record.{1}': '{0} Die bisherigen Schichten bleiben erhalten.{1}',
  'The one that is running ends now.': 'Die laufende endet jetzt.',
  'New shifts on this crew row will be paid to {0}.': 'Neue Schichten dieser Zeile bekommt künftig {0} bezahlt.',
  'Past shifts without a person stay in Payroll → exceptions to assign one by one.':
    'Bisherige Schichten ohne Person bleiben unter „Lohn“ und werden einzeln zugewiesen.',
  'this Team person': 'diese Person',
  'The crew row is that of {0}.': 'Es ist die Zeile von {0}.',
  "Couldn't link login: {0}": 'Anmeldung nicht verknüpft: {0}',
  Unnamed: 'Ohne Namen',
  'no login': 'ohne Anmeldung',
  "Adds this person to Team so their hours can be paid. They don't need the app or a login. Then choose their warehouse role and location.":
    'Nimmt die Person ins Team auf, damit ihre Stunden bezahlt werden. Sie braucht weder App noch Anmeldung. Wählen Sie danach Rolle und Lagerort.',
  'Enter a name.': 'Geben Sie einen Namen ein.',
  "Couldn't add to Team: {0}": 'Nicht ins Team aufgenommen: {0}',
  'Added to Team ✓ — choose role and location, then Add.':
    'Ins Team aufgenommen ✓ Wählen Sie Rolle und Lagerort, dann „Hinzufügen“.',
  'Choose the Team person (or add them to Team first).':
    'Wählen Sie die Person (oder nehmen Sie sie zuerst ins Team auf).',
  '{0} is already on the warehouse crew.': '{0} ist schon im Lagerteam.',
  "{0}'s warehouse hours count in their payroll once payroll includes warehouse time.":
    'Die Lagerstunden von {0} zählen, sobald der Lohn Lagerzeiten einschließt.',
  "Couldn't clock in: {0}": 'Einstempeln hat nicht geklappt: {0}',
  "Couldn't clock out: {0}": 'Ausstempeln hat nicht geklappt: {0}',
  '# warehouse clock-in(s) outside the geofence in the last 7 days':
    '# [Stempelung|Stempelungen] außerhalb des Lagers in den letzten 7 Tagen',
  'Remove from roster': 'Aus der Liste entfernen',
  'Remove {0} from roster': '{0} aus der Liste entfernen',
  'on shift': 'im Dienst',
  'Team person — pay comes from Team': 'Person – der Lohn kommt aus „Team“',
  'Change Team person': 'Person ändern',
  'Change Team person of {0}': 'Person ändern: {0}',
  "Hours on this row can't be paid until it has a Team person":
    'Ohne Person lassen sich die Stunden dieser Zeile nicht bezahlen',
  'Team person of {0}': 'Person zu {0}',
  'Not a payroll worker': 'Nicht im Lohn',
  'choose Team person': 'Person wählen',
  'Global catalog: “{0}” — add it as a material, then re-scan to assign.':
    'Allgemeiner Katalog: „{0}“. Legen Sie es als Material an und scannen Sie dann noch einmal.',
  'No material carries the code "{0}". Global catalog: “{1}” — add it as a material, then re-scan to assign.':
    'Kein Material hat den Code „{0}“. Allgemeiner Katalog: „{1}“. Legen Sie es als Material an und scannen Sie dann noch einmal.',
  'No material carries the code "{0}".': 'Kein Material hat den Code „{0}“.',
  'Pick a material first to assign this code to it.': 'Wählen Sie zuerst das Material, zu dem der Code gehört.',
  'Assign it to the selected material "{0}" now?': 'Jetzt dem gewählten Material „{0}“ zuordnen?',
  'you may only look here.': 'Sie dürfen hier nur lesen.',
  "Couldn't save the code: {0}": 'Der Code wurde nicht gespeichert: {0}',
  'Code assigned to {0} — scan it next time to jump straight here.':
    'Code gehört jetzt zu {0}. Beim nächsten Scan landen Sie direkt hier.',
  'No location selected.': 'Kein Lagerort gewählt.',
  Scanned: 'Gescannt',
  Recorded: 'Gebucht',
  "The code couldn't be looked up. Scan it again.":
    'Der Code ließ sich nicht nachschlagen. Scannen Sie ihn noch einmal.',
  "Your locations aren't here yet. Wait a moment and try again: nothing you typed is lost.":
    'Ihre Lagerorte sind noch nicht da. Warten Sie kurz und versuchen Sie es noch einmal: Ihre Eingaben sind noch da.',
  'This location is still loading. Try again in a moment.':
    'Dieser Lagerort lädt noch. Versuchen Sie es gleich noch einmal.',
  '{0} By the books # are left here now: count what is there.':
    '{0} Laut Bestand liegen hier jetzt #: Zählen Sie nach.',
  "Couldn't create the location.": 'Der Lagerort wurde nicht angelegt.',
  'Pick a location first.': 'Wählen Sie zuerst einen Lagerort.',
  "Couldn't pin: {0}": 'Standort nicht gespeichert: {0}',
  'Location pinned ✓ — warehouse crew clock-ins beyond the geofence from here will be flagged in payroll.':
    'Standort gespeichert ✓ Wer zu weit von hier einstempelt, fällt beim Lohn auf.',
  'No suppliers yet — add one above.': 'Noch keine Lieferanten – legen Sie oben einen an.',
  'Enter a supplier name.': 'Geben Sie den Namen des Lieferanten ein.',
  "This supplier wasn't changed: you may only look here.":
    'Der Lieferant wurde nicht geändert: Sie dürfen hier nur lesen.',
  '{0} Materials pointing to it just become unassigned.': '{0} Das Material bleibt, nur ohne Lieferanten.',
  'Edit supplier {0}': 'Lieferant {0} bearbeiten',
  'Remove supplier': 'Lieferant entfernen',
  'Remove supplier {0}': 'Lieferant {0} entfernen',
  'Supplier of {0}': 'Lieferant: {0}',
  'Transfer prepared from the suggestion — review and hit Transfer.':
    'Umlagerung vorbereitet: Prüfen Sie sie und lagern Sie um.',
  'Choose two different locations.': 'Wählen Sie zwei verschiedene Lagerorte.',
  "Couldn't transfer: {0}": 'Nicht umgelagert: {0}',
  Transferred: 'Umgelagert',
  'Tick at least one line to bill.': 'Haken Sie mindestens eine Position zum Abrechnen an.',
  'Every ticked line needs a description and a rate greater than 0.':
    'Jede angehakte Position braucht eine Beschreibung und einen Preis über 0.',
  stale: 'liegt schon lange',
  'Bill this line': 'Diese Position abrechnen',
  'hr/ea': 'Std./Stk.',
  'Remove line': 'Position entfernen',
  'Adjustments saved': 'Änderungen gespeichert',
  "Couldn't convert: {0}": 'Keine Rechnung erstellt: {0}',
  'Draft invoice {0} created for # by {2} — finish & send it in Invoices.':
    'Rechnungsentwurf {0} über # von {2} erstellt. Fertigstellen und senden unter „Rechnungen“.',
  'Its photos and signature could not be loaded: {0}': 'Fotos und Unterschrift konnten nicht geladen werden: {0}',
  'Approved on site by {0}': 'Vor Ort freigegeben von {0}',
  '{0}: this person is already on the warehouse crew.': '{0}: Diese Person ist schon im Lagerteam.',
  "Couldn't unlink": 'Nicht gelöst',
  "Couldn't remove": 'Entfernen hat nicht geklappt',
  "Couldn't link login": 'Anmeldung nicht verknüpft',
  'Issued ✓': 'Ausgegeben ✓',
  'the connection dropped.': 'die Verbindung ist abgerissen.',
  'Try again when there is signal.': 'Versuchen Sie es, wenn wieder Empfang da ist.',
  'Dispatch (issue stock) →': 'Losschicken (Ware ausgeben) →',
  'of #': 'von #',
  Receipts: 'Belege',

  // Visits, tools, warranties, tasks and safety
  "This visit isn't marked done yet — create the invoice anyway? Everything auto-fills from the visit ({0}).":
    'Dieser Termin ist noch nicht als erledigt markiert. Trotzdem abrechnen? Alles wird aus dem Termin übernommen ({0}).',
  'Draft {0} created and auto-filled from {1}. Open Invoices now to review, adjust and send?':
    'Entwurf {0} aus {1} erstellt. Jetzt „Rechnungen“ öffnen, prüfen und senden?',
  'the visit': 'dem Termin',
  'this visit': 'dieser Termin',
  "Couldn't load that job.": 'Der Auftrag konnte nicht geladen werden.',
  'Send {0} a heads-up that your crew is heading to {1} today.':
    'Geben Sie Bescheid, dass Ihr Team heute kommt. Kunde: {0}, Ort: {1}.',
  'the client': 'Kunde',
  'somebody has undone this visit meanwhile.': 'jemand hat diesen Termin inzwischen zurückgenommen.',
  'somebody has changed this visit meanwhile, or you may only look at it here.':
    'jemand hat diesen Termin inzwischen geändert, oder Sie dürfen hier nur lesen.',
  '{0}: it has changed meanwhile, or you may only look at it here.':
    '{0}: Es wurde inzwischen geändert, oder Sie dürfen hier nur lesen.',
  "No callbacks logged. When a customer reports an issue, log it here — link it to a warranty, assign a crew, and mark whether it's covered or billable. Hit":
    'Noch keine Nacharbeiten. Meldet ein Kunde einen Mangel, erfassen Sie ihn hier: mit Garantie, Zuständigem und ob er abgedeckt oder abrechenbar ist. Drücken Sie',
  "Couldn't log: {0}": 'Nicht erfasst: {0}',
  "Couldn't update": 'Nicht geändert',
  "Couldn't delete": 'Nicht gelöscht',
  "Couldn't return": 'Nicht zurückgenommen',
  "Couldn't assign": 'Nicht zugewiesen',
  "Couldn't check in": 'Nicht zurückgenommen',
  "Couldn't retire": 'Nicht ausgemustert',
  "Couldn't check out: {0}": 'Nicht ausgegeben: {0}',
  'Send {0} their certificate for {1}.': 'Garantieschein senden. Kunde: {0}, Arbeit: {1}.',
  'the work': 'die Arbeit',
  'Certificate emailed to {0}': 'Garantieschein gesendet an {0}',
  'expiry is calculated from this': 'daraus ergibt sich das Ende',
  'Parts & labour on the work performed…': 'Material und Arbeit der ausgeführten Leistung…',
  'Parts & labour on the installed unit…': 'Material und Arbeit am eingebauten Gerät…',
  "Couldn't create the warranty: {0}": 'Die Garantie wurde nicht angelegt: {0}',
  "Warranty created ✓ — find it under Warranties & callbacks, where you can print the customer's certificate.":
    'Garantie angelegt ✓ Sie steht unter „Garantien und Nacharbeiten“, dort drucken Sie auch den Garantieschein.',
  'No warranties match this search.': 'Keine Garantie passt zur Suche.',
  'No warranties yet. Log the coverage you give customers on installs & jobs — then track callbacks against it and never bill for covered work by mistake. Hit':
    'Noch keine Garantien. Halten Sie fest, was Sie Kunden zusagen: So sehen Sie Nacharbeiten dazu und berechnen nichts, was abgedeckt ist. Drücken Sie',
  Warranty: 'Garantie',
  'No dates set': 'Ohne Datum',
  'Edit warranty': 'Garantie bearbeiten',
  'Edit callback': 'Nacharbeit bearbeiten',
  'Edit equipment': 'Gerät bearbeiten',
  'e.g. Furnace install': 'z. B. Heizungseinbau',
  'Delete the warranty "{0}"?': 'Garantie „{0}“ löschen?',
  'Linked callbacks stay but lose the warranty link.': 'Zugehörige Nacharbeiten bleiben, aber ohne Garantie.',
  'Checked in': 'Zurückgenommen',
  'No history yet.': 'Noch kein Verlauf.',
  'No equipment is out on this job yet.': 'Bei diesem Auftrag sind noch keine Geräte.',
  'no one (on the job)': 'niemand (beim Auftrag)',
  Tool: 'Werkzeug',
  'Nothing free in the pool right now.': 'Zurzeit ist nichts frei.',
  'No assets match this filter.': 'Zu diesem Filter passt nichts.',
  'No equipment yet. Hit': 'Noch keine Geräte. Drücken Sie',
  "to build your tool & asset register — then your crew can check items out from the field, and you'll always know who has what.":
    'und legen Sie Ihr Geräteverzeichnis an. Ihr Team leiht dann von der Baustelle aus, und Sie wissen immer, wer was hat.',
  On: 'Bei',
  "Record who's taking this and (optionally) which job.":
    'Halten Sie fest, wer es nimmt und, wenn Sie möchten, für welchen Auftrag.',
  'Once it is back in use it stays with {0}.': 'Danach bleibt es bei {0}.',
  'Once it is back in use it stays on its job.': 'Danach bleibt es bei seinem Auftrag.',
  'Retire "{0}"? It stays in your records (and history) but leaves the active pool.':
    '„{0}“ ausmustern? Es bleibt mit Verlauf erhalten, steht aber nicht mehr zur Wahl.',
  'Serial / tag': 'Seriennr. / Kennzeichen',
  'Held by': 'Bei',
  'Your company': 'Ihr Betrieb',
  '✓ Auto-created # draft invoice{1} for completed visits — review & send them in Invoices.':
    '✓ # [Rechnungsentwurf|Rechnungsentwürfe] für erledigte Termine angelegt. Prüfen und senden unter „Rechnungen“.',
  'Draft invoice {0} for # created ✓ — finish & send it in the Invoices section.':
    'Rechnungsentwurf {0} über # erstellt ✓ Fertigstellen und senden unter „Rechnungen“.',
  'These visits have been billed by now, so nothing was created. Their invoice is under Invoices.':
    'Diese Termine sind schon abgerechnet, darum wurde nichts angelegt. Die Rechnung steht unter „Rechnungen“.',
  'Nobody has recorded the visit of {0}. If it was done, mark it first, or it is never billed.':
    'Den Termin am {0} hat niemand vermerkt. Hat er stattgefunden, haken Sie ihn zuerst ab, sonst wird er nie abgerechnet.',
  'Email this visit record to the customer / family': 'Diesen Bericht an Kunden oder Familie mailen',
  'Photo of the finished work': 'Foto der fertigen Arbeit',
  'Emails the visit record — service, date, on-site time, checklist, photos and notes — to the customer or their family.':
    'Sendet dem Kunden oder der Familie den Bericht: Leistung, Datum, Zeit vor Ort, Checkliste, Fotos und Notizen.',
  'e.g. Thanks again — see you next Tuesday.': 'z. B. Nochmals danke – bis nächsten Dienstag.',
  "Couldn't send — check the email address and that email sending is configured.":
    'Nicht gesendet: Prüfen Sie die Adresse und ob der E-Mail-Versand eingerichtet ist.',
  'auto-bills {0}': 'Rechnung von selbst: {0}',
  'Auto-invoiced {0}': 'Von selbst abgerechnet: {0}',
  'moved from {d}': 'verlegt vom {d}',
  'Preferred:': 'Gewünscht:',
  Yesterday: 'Gestern',
  '{0} has another visit at the same time — move one of them':
    '{0} hat zur selben Zeit einen anderen Termin – verschieben Sie einen',
  'This crew member': 'Diese Person',
  'double-booked': 'doppelt belegt',
  'It was done on its day, and nobody has said so': 'Er fand statt, nur hat es niemand vermerkt',
  'Billed — open the visit record to see the invoice': 'Abgerechnet – die Rechnung steht im Terminbericht',
  'Draft invoice auto-filled from this visit — customer, service, price, visit #':
    'Rechnungsentwurf aus diesem Termin: Kunde, Leistung, Preis, Nummer',
  unassigned: 'nicht zugewiesen',
  'Crew reached the client — visit agreed': 'Kunde erreicht – Termin vereinbart',
  'Seen by {0}': 'Gesehen von {0}',
  'Delete this visit permanently': 'Diesen Termin endgültig löschen',
  'Print the record of this visit': 'Bericht dieses Termins drucken',
  'Status of {0}’s request': 'Stand der Anfrage von {0}',
  '# of # done': '# von # erledigt',
  'Invoiced that day:': 'An diesem Tag abgerechnet:',
  'No bookings yet. Requests from your': 'Noch keine Buchungen. Anfragen über Ihre',
  'land here on the day the customer asked for — then hit ⚡ Assign & schedule to send a crew.':
    'stehen hier am Wunschtag des Kunden. Mit ⚡ Zuweisen und einplanen schicken Sie jemanden hin.',
  'Still open from earlier days — done, skipped or moved?':
    'Noch offen von früher: erledigt, ausgelassen oder verschoben?',
  'only # min booked between these stops': 'nur # Min. zwischen diesen Terminen eingeplant',
  '# min gap': '# Min. Abstand',
  'The booked gap is shorter than the drive between stops': 'Die Pause ist kürzer als die Fahrt',
  '# tight drive{1}': '# knappe [Fahrt|Fahrten]',
  "Tap any day — past days show everything that was done (visits, times, photos, invoices); future days show the plan. Colour strips = who's loaded that day.":
    'Tippen Sie auf einen Tag: Vergangene zeigen, was getan wurde (Termine, Zeiten, Fotos, Rechnungen), künftige den Plan. Farbstreifen: wer an dem Tag arbeitet.',
  'Clear all visits of earlier days?': 'Alle Termine früherer Tage abräumen?',
  'They count as not done and are never billed.': 'Sie gelten als nicht erledigt und werden nie abgerechnet.',
  'Mark those done first that somebody went to.': 'Haken Sie zuerst ab, wo jemand war.',
  'Heads up: {0} has # other visit(s) on {d}': 'Achtung: {0} hat am {d} noch # [anderen Termin|andere Termine]',
  'the board flags any time clash in red.': 'Überschneidungen sind im Plan rot.',
  '⚠ Travel: {0} is a #-minute drive away, but only # minutes are booked between them.':
    '⚠ Fahrt: {0} liegt # Minuten entfernt, dazwischen sind aber nur # Minuten eingeplant.',
  'the price is asked for each visit that is done. What a deposit or the invoice of the estimate asks for comes off the first ones.':
    'der Preis gilt je erledigtem Termin. Anzahlung oder Rechnung des Angebots gehen von den ersten ab.',
  '# per visit': '# je Termin',
  '{0} per visit': '{0} je Termin',
  'Pick a client from your list — or use ＋ Add new client in the dropdown.':
    'Wählen Sie einen Kunden aus der Liste oder „＋ Neuen Kunden anlegen“.',
  "The visit is planned, but the client's phone wasn't saved":
    'Der Termin ist geplant, nur die Telefonnummer des Kunden wurde nicht gespeichert',
  'this job has been deleted.': 'dieser Auftrag wurde gelöscht.',
  'Added to your customers ✓ — now in the Customers list.': 'Als Kunde angelegt ✓',
  'They are in your Customers list already.': 'Steht schon in Ihrer Kundenliste.',
  'Visit photo': 'Foto des Termins',
  '#/# steps': '#/# Schritte',
  'An apprentice recorded this work — a journeyman or the office still needs to sign it off as up to code.':
    'Ein Lehrling hat diese Arbeit eingetragen. Ein Geselle oder das Büro muss sie noch abnehmen.',
  'No client requests yet. Share your public request link to receive them.':
    'Noch keine Kundenanfragen. Teilen Sie Ihren öffentlichen Link, um welche zu bekommen.',
  'Pick a worker and enter a task.': 'Wählen Sie jemanden und geben Sie eine Aufgabe ein.',
  "Couldn't assign the task: {0}": 'Die Aufgabe wurde nicht zugewiesen: {0}',
  "Couldn't save the task: {0}": 'Die Aufgabe wurde nicht gespeichert: {0}',
  "Couldn't save the task: it was deleted meanwhile, or you may only look here.":
    'Die Aufgabe wurde nicht gespeichert: Sie ist gelöscht, oder Sie dürfen hier nur lesen.',
  'Delete this request?': 'Diese Anfrage löschen?',
  'Delete this task?': 'Diese Aufgabe löschen?',
  'Task review': 'Aufgabe prüfen',
  'Somebody else has reopened this task meanwhile.': 'Jemand anderes hat diese Aufgabe inzwischen wieder geöffnet.',
  '{0} It goes back to the worker as a to-do, and its completion photo/notes + sign-off are cleared so the redo starts clean.':
    '{0} Sie steht wieder auf der Liste des Mitarbeiters. Foto, Notizen und Abnahme werden gelöscht, damit es neu beginnt.',
  'Route to project only': 'Nur ans Projekt',
  'No project': 'Kein Projekt',
  'Assign a crew member, or at least a project for the foreman.':
    'Wählen Sie jemanden oder wenigstens ein Projekt für den Vorarbeiter.',
  "Dispatched to worker's phone": 'Auf das Handy des Mitarbeiters geschickt',
  'Routed to project — foreman can dispatch': 'Ans Projekt gegeben – der Vorarbeiter teilt ein',
  'somebody else has dispatched this request meanwhile.': 'jemand anderes hat diese Anfrage inzwischen zugewiesen.',
  'Close this and look at the list.': 'Schließen Sie das Fenster und sehen Sie in die Liste.',
  'This task requires a {0} / Red Seal / FSR ticket, but the selected worker has no verified ticket on file.':
    'Diese Aufgabe verlangt einen Nachweis ({0} / Red Seal / FSR), für die gewählte Person ist aber keiner geprüft.',
  'Dispatch anyway?': 'Trotzdem zuweisen?',
  'Who works alone could not be loaded. Somebody may be overdue: try again, or call your crews.':
    'Wer allein arbeitet, konnte nicht geladen werden. Vielleicht ist jemand überfällig: Versuchen Sie es noch einmal oder rufen Sie Ihre Leute an.',
  'Nobody is on a lone-worker timer right now.': 'Zurzeit läuft kein Timer für Alleinarbeit.',
  'last OK {0}': 'zuletzt gemeldet {0}',
  '{0} is on it since {1}': '{0} kümmert sich seit {1}',
  Somebody: 'Jemand',
  'End the timer of {0}?': 'Timer von {0} beenden?',
  'Only when you know that they are safe: nobody is warned any more if they don’t check in.':
    'Nur wenn Sie wissen, dass es ihr gut geht: Danach wird niemand mehr gewarnt, wenn sie sich nicht meldet.',
  'None expires within 30 days.': 'In den nächsten 30 Tagen läuft keiner ab.',
  'No certificates added yet — workers add their own from Account settings → My certificates.':
    'Noch keine Nachweise – jeder trägt seine in den Kontoeinstellungen ein.',
  'No crew yet — invite workers in Team.': 'Noch kein Team – laden Sie Mitarbeiter unter „Team“ ein.',
  'none expiring soon': 'keiner läuft bald ab',
  'Tier of {0}': 'Stufe von {0}',
  'Certificate of {0} expires': 'Nachweis von {0} läuft ab',
  'Mentor of {0}': 'Betreuer von {0}',
  'Apprentices should have an assigned mentor': 'Lehrlinge sollten einen Betreuer haben',
  'Pick a worker and an endorsement.': 'Wählen Sie eine Person und eine Spezialisierung.',
  'Endorsement saved': 'Spezialisierung gespeichert',
  'No recordable incidents on record — clean sheet.': 'Keine meldepflichtigen Vorfälle.',
  'Some incidents could not be loaded. Try again before you print the register.':
    'Einige Vorfälle konnten nicht geladen werden. Versuchen Sie es noch einmal, bevor Sie drucken.',
  "Some incidents could not be loaded, so this list isn't complete.":
    'Einige Vorfälle konnten nicht geladen werden, die Liste ist unvollständig.',
  "{0} What's being done so this close call doesn't become a real injury?":
    '{0} Was geschieht, damit aus diesem Beinaheunfall kein echter wird?',
  "What's being done so this close call doesn't become a real injury?":
    'Was geschieht, damit aus diesem Beinaheunfall kein echter wird?',
  'e.g. Mopped & posted a wet-floor sign; retrained crew on ladder placement':
    'z. B. gewischt und Warnschild aufgestellt; Leitern neu unterwiesen',
  'Not saved: somebody else has answered this meanwhile.':
    'Nicht gespeichert: Jemand anderes hat inzwischen geantwortet.',
  'It now says {0} and is {1}.': 'Dort steht jetzt {0}; Stand: {1}.',
  'no action': 'keine Maßnahme',
  'Press Save again to put your answer in its place.':
    'Drücken Sie noch einmal „Speichern“, um Ihre Antwort einzusetzen.',
  'Describe what happened.': 'Beschreiben Sie, was passiert ist.',
  "The lists of projects and people aren't here yet. Wait a moment and try again.":
    'Projekte und Personen sind noch nicht da. Warten Sie kurz und versuchen Sie es noch einmal.',
  "The list of projects isn't here yet. Wait a moment and try again: nothing you typed is lost.":
    'Die Projekte sind noch nicht da. Warten Sie kurz und versuchen Sie es noch einmal: Ihre Eingaben sind noch da.',
  "The incident wasn't logged: {0}": 'Der Vorfall wurde nicht gespeichert: {0}',
  'Incident logged': 'Vorfall gespeichert',
  Medical: 'Arztbesuch',
  'Needs action': 'Zu erledigen',
  'Shift #h': 'Schicht # Std.',
  'ended early / flagged': 'früher beendet / gemeldet',
  'Lost-time risk · WCB Form 7 within 3 business days': 'Ausfallzeit möglich · WCB-Formular 7 binnen 3 Arbeitstagen',
  'First-aid · log & monitor': 'Erste Hilfe · vermerken und beobachten',
  'Incident photo': 'Foto des Vorfalls',
  'All logged drives are reimbursed': 'Alle Fahrten sind erstattet',
  'No drives logged in the last 90 days. Workers log them from My visits → Mileage.':
    'Keine Fahrten in den letzten 90 Tagen. Mitarbeiter tragen sie unter Meine Termine → Fahrten ein.',
  'Mark reimbursed: receipts of {0}': 'Als erstattet melden: Belege von {0}',
  "Mark {0}'s outstanding drives as reimbursed?": 'Offene Fahrten von {0} als erstattet melden?',
  "Mark {0}'s approved receipts as reimbursed?": 'Freigegebene Belege von {0} als erstattet melden?',
  'Marked # drive(s) — # km, # — as reimbursed to {3}.': '# [Fahrt|Fahrten] von {3} als erstattet gemeldet: # km, #.',
  'Marked # receipt{1}, #, as reimbursed to {3}.': '# [Beleg|Belege] von {3} als erstattet gemeldet: #.',
  'The signatures could not be loaded. Close this and try again.':
    'Die Unterschriften konnten nicht geladen werden. Schließen Sie das Fenster und versuchen Sie es noch einmal.',
  'Signature of {0}': 'Unterschrift von {0}',
  '(signed — no drawing)': '(unterschrieben, ohne Zeichnung)',
  'PPE not confirmed': 'PSA nicht bestätigt',
  'No signatures yet.': 'Noch keine Unterschriften.',
  'Read but not yet signed: {0}': 'Gelesen, aber noch nicht unterschrieben: {0}',
  'Worked that day without signing: {0}': 'An dem Tag ohne Unterschrift gearbeitet: {0}',
  '# read': '# gelesen',
  "{0} To take it off the crew's phones and keep the record, press Deactivate instead.":
    '{0} Soll es nur von den Handys verschwinden und erhalten bleiben, drücken Sie „Deaktivieren“.',
  'Posted ✓ — crew will see it on their phones.': 'Veröffentlicht ✓ Das Team sieht es auf dem Handy.',
  'Repeated last talk — review & post. Fresh signatures + PPE confirm are captured anew.':
    'Letzte Unterweisung übernommen: prüfen und veröffentlichen. Unterschriften und PSA werden neu abgefragt.',
  'No previous talk and no clocked-in crew trade to suggest from — write your topic.':
    'Keine frühere Unterweisung und niemand im Dienst für einen Vorschlag – schreiben Sie Ihr Thema.',
  "Suggested reminders for today's {0} — review & post.": 'Vorschläge für heute ({0}): prüfen und veröffentlichen.',
  'For {0} · {1}': 'Für: {0} · {1}',
  'For this job': 'Für diesen Auftrag',
  '{0} Upcoming visits stop being scheduled.{1}': '{0} Künftige Termine werden nicht mehr geplant.{1}',
  '#h logged': '# Std. erfasst',
  '#h logged / #h budget': '# von # Std. verbraucht',
  'every # min': 'alle # Min.',
  '# receipt': '# Beleg',
  '# receipts': '# Belege',
  '# owed': '# offen',
  '# signed': '# unterschrieben',
  'customer, service, price': 'Kunde, Leistung, Preis',
  'customer, service, price, {0}': 'Kunde, Leistung, Preis, {0}',
  "{0} This records that you've paid the money back — it doesn't create a payment.":
    '{0} Das hält fest, dass Sie das Geld erstattet haben. Eine Zahlung entsteht nicht.',
  "{0} This records that you've paid the mileage back — it doesn't create a payment.":
    '{0} Das hält fest, dass Sie die Fahrten erstattet haben. Eine Zahlung entsteht nicht.',
  Skipped: 'Ausgelassen',
  URGENT: 'DRINGEND',
  confirmed: 'bestätigt',
  Billable: 'Abrechenbar',
  Free: 'Frei',
  'signed up-to-code': 'fachgerecht abgenommen',
  'archived visits': 'archivierte Termine',
  'another visit': 'ein anderer Termin',
  'purchase order': 'Bestellung',
  '{0} from before the books were locked': '{0} aus der Zeit vor dem Abschluss der Bücher',

  // Projects, pay and the people of the team
  'lines are a percent of gross;': '– Anteil vom Brutto;',
  'lines are a fixed amount; Deduct reduces net. “Record payment” proposes the net of what is owed, and what was deducted counts as settled. These do':
    '– fester Betrag; „Abziehen“ mindert das Netto. „Zahlung erfassen“ schlägt den Nettobetrag vor, Abzüge gelten als erledigt. Gesetzliche Abgaben werden hier',
  not: 'nicht',
  'compute statutory tax (CPP/EI/income tax) — that stays with your accountant/payroll provider.':
    'berechnet – das macht Ihr Steuer- oder Lohnbüro.',
  'flat $': 'fester Betrag $',
  '% of gross': '% vom Brutto',
  'Earned to date # → net': 'Bisher verdient # → netto',
  'Showing the # most recent of # payments — the ⬇ CSV export still includes them all.':
    'Die letzten # von # Zahlungen; der CSV-Export enthält alle.',
  'Receipt & actions': 'Beleg und Aktionen',
  'Pay stub & actions': 'Lohnzettel und Aktionen',
  '(removed worker)': '(entfernter Mitarbeiter)',
  'Payment voided': 'Zahlung storniert',
  'Payment voided: {0}': 'Zahlung storniert: {0}',
  'confirmed {d}': 'bestätigt am {d}',
  'Worker confirmed receipt {d}': 'Erhalt bestätigt am {d}',
  'Worker confirmed they returned this {d}': 'Rückgabe bestätigt am {d}',
  returned: 'zurückgegeben',
  'return requested': 'Rückgabe erbeten',
  'Money-back requested': 'Rückzahlung erbeten',
  'Money-back requested: {0}': 'Rückzahlung erbeten: {0}',
  'Connected ✓ Once {0} logs in with {1} and opens “My pay,” their payments will show.':
    'Verbunden ✓ Sobald {0} sich mit {1} anmeldet und „Mein Lohn“ öffnet, stehen die Zahlungen da.',
  'Merged.': 'Zusammengeführt.',
  'Moved # payment(s) and # shift(s) onto the kept worker; the duplicate is retired.':
    '# [Zahlung|Zahlungen] und # Schicht(en) sind bei der behaltenen Person; das Duplikat ist stillgelegt.',
  'Unlisted worker {0}': 'Nicht gelistet: {0}',
  pay: 'Lohn',
  'record a payment, then each payment has its own pay stub.':
    'erfassen Sie eine Zahlung, dann hat jede ihren Lohnzettel.',
  'Move all records (payments, hours, tasks) from a duplicate worker onto the one you keep, then retire the duplicate':
    'Zahlungen, Stunden und Aufgaben eines Duplikats auf die behaltene Person übertragen und das Duplikat stilllegen',
  'Based on all hours ever logged — matches the lifetime earned/owing in the table below, not the Time-view date filter.':
    'Aus allen je erfassten Stunden – passt zu den Gesamtbeträgen der Tabelle, nicht zum Datumsfilter.',
  '# clock-in(s) recorded outside the jobsite geofence — review in Crew time before paying.':
    '# [Stempelung|Stempelungen] außerhalb der Baustelle – vor dem Zahlen unter „Stunden des Teams“ prüfen.',
  '# warehouse hours are not assigned to a payroll worker.': '# Lagerstunden sind niemandem zugewiesen.',
  '# warehouse shift{1} time already recorded for the same worker.':
    '# [Lagerschicht überschneidet|Lagerschichten überschneiden] sich mit schon erfassten Stunden derselben Person.',
  'They are not counted until you decide — exclude the warehouse shift, or fix the other entry in Crew time.':
    'Sie zählen erst, wenn Sie entscheiden: Lagerschicht ausschließen oder den anderen Eintrag unter „Stunden des Teams“ berichtigen.',
  '# warehouse shift{1} never clocked out.': 'Bei # [Lagerschicht|Lagerschichten] wurde nicht ausgestempelt.',
  '# warehouse shift{1} from before {d}.': '# [Lagerschicht|Lagerschichten] von vor dem {d}.',
  'Not counted until you include them — exclude any you already paid another way.':
    'Sie zählen erst, wenn Sie sie aufnehmen. Schließen Sie aus, was schon anders bezahlt ist.',
  Include: 'Aufnehmen',
  'Warehouse hours count in payroll from {d}.': 'Lagerstunden zählen seit {d} beim Lohn.',
  'Crew row': 'Teamzeile',
  'Included in payroll': 'Zählt beim Lohn',
  'e.g. already paid as a manual shift': 'z. B. schon als manuelle Schicht bezahlt',
  'Warehouse shifts from today on are owed to your people like any other hours.':
    'Ab heute werden Lagerschichten geschuldet wie alle anderen Stunden.',
  'You can switch it off again.': 'Sie können es wieder abschalten.',
  'Those since {d}': 'Schichten seit {d}',
  'stay in payroll': 'bleiben beim Lohn',
  'leave it, too': 'fallen auch heraus',
  'Pin location': 'Standort speichern',
  'Re-pin location': 'Standort neu speichern',
  "Couldn't get your location. Allow location access and pin while you're standing at the jobsite.":
    'Ihr Standort war nicht zu ermitteln. Erlauben Sie den Zugriff und speichern Sie ihn auf der Baustelle.',
  'Jobsite location pinned ✓ Clock-ins beyond the geofence radius from here will be flagged.':
    'Standort der Baustelle gespeichert ✓ Wer zu weit entfernt einstempelt, wird markiert.',
  'Critical: # active crew{1} stalled awaiting client change-order approval.':
    'Kritisch: # [Team wartet|Teams warten] auf die Freigabe eines Nachtrags durch den Kunden.',
  'Critical: # active crew{1} stalled awaiting client change-order approval — {2}.':
    'Kritisch: # [Team wartet|Teams warten] auf die Freigabe eines Nachtrags durch den Kunden: {2}.',
  'A project is home base for a job — assign your crew, track hours & costs against a budget, log change orders, and bill progress as you go. Everything your team does on site rolls up here.':
    'Ein Projekt hält alles zu einem Auftrag zusammen: Team, Stunden und Kosten gegen das Budget, Nachträge und Abschlagsrechnungen. Was auf der Baustelle geschieht, läuft hier zusammen.',
  'Takes a minute — name it, add the address, set a budget. Invite your crew after.':
    'Dauert eine Minute: Name, Adresse, Budget. Das Team laden Sie danach ein.',
  "Couldn't set crew lead: {0}": 'Teamleitung nicht gespeichert: {0}',
  "Couldn't add to crew: {0}": 'Nicht ins Team aufgenommen: {0}',
  'This needs the latest database update first (Trade Compliance migration).':
    'Dafür muss zuerst die Datenbank aktualisiert werden.',
  'This needs the latest database update first.': 'Dafür muss zuerst die Datenbank aktualisiert werden.',
  "Couldn't set required ticket: {0}": 'Nötiger Nachweis nicht gespeichert: {0}',
  "Couldn't remove the ticket requirement: {0}": 'Anforderung nicht entfernt: {0}',
  'A crew member holds this ticket but it has EXPIRED': 'Jemand im Team hat den Nachweis, aber er ist ABGELAUFEN',
  'No qualified crew member holds this ticket': 'Niemand im Team hat diesen Nachweis',
  '# app : # J/M': '# Lehrl. : # Geselle/Meister',
  '# apprentice': '# Lehrling',
  '# apprentices': '# Lehrlinge',
  'no journeyman on crew': 'kein Geselle im Team',
  'An apprentice is on this crew with no journeyman or master to supervise.':
    'Im Team ist ein Lehrling, aber kein Geselle oder Meister, der ihn anleitet.',
  'More apprentices than supervisors on this crew.': 'Mehr Lehrlinge als Anleitende im Team.',
  'no mentor: {0}': 'ohne Betreuer: {0}',
  'This worker': 'Diese Person',
  "⚠ Crew-lead ticket check {0} is set as crew lead but doesn't hold: {1}.":
    '⚠ Nachweise der Teamleitung: {0} leitet das Team, hat aber nicht: {1}.',
  'This job requires those tickets.': 'Dieser Auftrag verlangt diese Nachweise.',
  'This job requires that ticket.': 'Dieser Auftrag verlangt diesen Nachweis.',
  'The assignment was saved': 'Die Einteilung ist gespeichert',
  'assign a ticketed lead, or make sure a qualified crew member covers it (shown in the Tickets row).':
    'wählen Sie eine Leitung mit Nachweis oder sorgen Sie dafür, dass jemand im Team ihn hat (Zeile „Nachweise“).',
  "⛔ Note: {0}'s {1} ticket has EXPIRED": '⛔ Achtung: Nachweis {1} von {0} ist ABGELAUFEN',
  "⛔ Note: {0}'s {1} tickets have EXPIRED": '⛔ Achtung: Nachweise {1} von {0} sind ABGELAUFEN',
  'renew before relying on it.': 'erneuern, bevor Sie sich darauf verlassen.',
  'renew before relying on them.': 'erneuern, bevor Sie sich darauf verlassen.',
  'permit expired': 'Genehmigung abgelaufen',
  'permit ≤30d': 'Genehmigung ≤ 30 T.',
  '# material request{1} pending': '# [Materialanforderung|Materialanforderungen] offen',
  '# work order{1} / # line{3} pending': '# [Arbeitsauftrag|Arbeitsaufträge] / # Position(en) offen',
  '# task{1} overdue': '# [Aufgabe|Aufgaben] überfällig',
  '# critical task{1} open': '# kritische [Aufgabe|Aufgaben] offen',
  'notifying the crew lead': 'die Teamleitung wird benachrichtigt',
  'Delete this change order?': 'Diesen Nachtrag löschen?',
  'Delete this daily log?': 'Diesen Tagesbericht löschen?',
  'Delete this punch item?': 'Diesen Mangel löschen?',
  'Delete this permit?': 'Diese Genehmigung löschen?',
  'Delete this document?': 'Dieses Dokument löschen?',
  '{0}. The contract value keeps its #.': '{0}. Die # bleiben im Auftragswert.',
  "Approved / client-signed change orders that haven't been turned into an invoice yet — bill them so the extra work isn't lost.":
    'Genehmigte oder unterschriebene Nachträge ohne Rechnung – rechnen Sie sie ab, damit nichts verloren geht.',
  'Awaiting sign-off: #': 'Warten auf Freigabe: #',
  'Approved (in contract): #': 'Genehmigt (im Auftrag): #',
  'Needs pricing: #': 'Ohne Preis: #',
  'Not yet billed: #': 'Noch nicht berechnet: #',
  'Billed: #': 'Berechnet: #',
  'Turn this approved change order into a draft invoice so the extra work gets billed.':
    'Aus diesem Nachtrag einen Rechnungsentwurf machen.',
  'Est. # hrs': 'ca. # Std.',
  'Requested by: {0}': 'Angefragt von: {0}',
  'Materials: {0}': 'Material: {0}',
  'work stalled until approved': 'Arbeit ruht bis zur Freigabe',
  'Estimated field hours × journeyman rate card. Labour cost floor — mark up before billing.':
    'Geschätzte Stunden × Gesellensatz. Das sind die Mindestkosten – rechnen Sie Ihren Aufschlag dazu.',
  'Suggested floor #': 'Mindestens #',
  'signed by {0}': 'unterschrieben von {0}',
  'Price of {0}': 'Preis: {0}',
  'the rates of your crew could not be read.': 'die Stundensätze Ihres Teams waren nicht abrufbar.',
  'Your rates have changed meanwhile, so the price was left as it is. The suggested floor is # now.':
    'Ihre Sätze haben sich inzwischen geändert, darum blieb der Preis. Mindestens wären es jetzt #.',
  "Couldn't save the change-order amount: {0}": 'Der Betrag des Nachtrags wurde nicht gespeichert: {0}',
  'This change order has no price yet — approve it for #?': 'Dieser Nachtrag hat noch keinen Preis. Für # freigeben?',
  'This change order has no price yet — send it for #?': 'Dieser Nachtrag hat noch keinen Preis. Für # senden?',
  '{0}. Enter an amount first to bill for the extra work.':
    '{0}. Geben Sie zuerst einen Betrag ein, damit die Mehrarbeit berechnet wird.',
  '{0}, #. Copied to clipboard — send this to the client to review & e-sign the change order.':
    '{0}, #. Kopiert – senden Sie den Link dem Kunden zum Prüfen und Unterschreiben.',
  '{0}, #. Send this to the client to review & e-sign the change order.':
    '{0}, #. Senden Sie den Link dem Kunden zum Prüfen und Unterschreiben.',
  'No documents yet. Upload a drawing, plan, blueprint or photo, or add meeting details.':
    'Noch keine Dokumente. Laden Sie Zeichnung, Plan oder Foto hoch oder notieren Sie eine Besprechung.',
  'Add a title or details.': 'Geben Sie einen Titel oder Einzelheiten ein.',
  "Couldn't open the photo.": 'Das Foto ließ sich nicht öffnen.',
  'Delay: {0}': 'Verzögerung: {0}',
  'Incident: {0}': 'Vorfall: {0}',
  'Save the latest update first, then reopen this project to get the link.':
    'Speichern Sie zuerst den neuesten Stand und öffnen Sie das Projekt neu, dann gibt es den Link.',
  'Copy this live progress link to send your client:': 'Kopieren Sie diesen Link zum Baufortschritt für Ihren Kunden:',
  'Reopen this project and try again.': 'Öffnen Sie das Projekt neu und versuchen Sie es noch einmal.',
  'Refresh the page to load the {0} module, then try again.':
    'Laden Sie die Seite neu und versuchen Sie es noch einmal.',
  'Permit added': 'Genehmigung hinzugefügt',
  'No photos captured for this job yet.': 'Zu diesem Auftrag gibt es noch keine Fotos.',
  'Daily log': 'Tagesbericht',
  'Task — before': 'Aufgabe – vorher',
  'Task done': 'Aufgabe erledigt',
  'Punch done': 'Mangel behoben',
  'The hours of this project could not be loaded, so what rests on them is left out.':
    'Die Stunden dieses Projekts konnten nicht geladen werden. Was darauf beruht, fehlt.',
  'The {0} of this project could not be loaded, so what rests on them is left out.':
    'Ein Teil der Daten dieses Projekts konnte nicht geladen werden. Was darauf beruht, fehlt.',
  '(# tagged estimate{1} · not in margin)': '(# [Angebot|Angebote], nicht in der Marge)',
  'Stock used': 'Material aus dem Lager',
  '(less returns)': '(abzüglich Rückgaben)',
  'set a contract value': 'Auftragswert eingeben',
  "PO-tracked materials (#) aren't trade-tagged — shown at the project level only.":
    'Bestelltes Material (#) ist keinem Gewerk zugeordnet und steht nur beim ganzen Projekt.',
  'No punch items.': 'Keine Mängel.',
  'Somebody has deleted this meanwhile.': 'Jemand hat das inzwischen gelöscht.',
  "The project was deleted meanwhile, or you don't have the right to change it.":
    'Das Projekt wurde gelöscht, oder Sie dürfen es nicht ändern.',
  'Draft draw invoice {0} for # created ✓ — finish it in Invoices.':
    'Abschlagsrechnung {0} über # als Entwurf erstellt ✓ Fertigstellen unter „Rechnungen“.',
  '{0}. Who should this progress-draw invoice be billed to? (Set the project customer under Closeout to skip this next time.)':
    '{0}. An wen geht diese Abschlagsrechnung? (Tragen Sie beim Projekt den Kunden ein, dann entfällt die Frage.)',
  'Crew clocked hours on this job today but no daily site log has been filed yet.':
    'Das Team hat heute hier gearbeitet, aber es gibt noch keinen Tagesbericht.',
  'Billed #': 'Berechnet: #',
  '# cost ·': '# Kosten ·',
  'Nobody yet': 'Noch niemand',
  'No address': 'Keine Adresse',
  'Crew lead of {0}': 'Teamleitung: {0}',
  'Jobsite location pinned for geofenced clock-in': 'Standort der Baustelle fürs Einstempeln gespeichert',
  'Add worker to {0}': 'Mitarbeiter hinzufügen: {0}',
  'Require a ticket on {0}': 'Nachweis verlangen: {0}',
  'none required': 'keine nötig',
  'No jobs yet. Add one below.': 'Noch keine Aufträge. Legen Sie unten einen an.',
  'Filled current market estimate for {0} — adjust, then Save.':
    'Marktübliche Sätze für {0} eingetragen – anpassen, dann speichern.',
  'All # {1} over 16 hours (likely missed clock-outs).': 'Über 16 Stunden: # (wohl nicht ausgestempelt).',
  'Approve those one at a time with a reason.': 'Genehmigen Sie diese einzeln, mit Grund.',
  '⚠ # shift{1} over 16 h were SKIPPED — review those individually.':
    '⚠ # [Schicht|Schichten] über 16 Std. AUSGELASSEN – bitte einzeln prüfen.',
  '# match': '# gefunden',
  injury: 'Verletzung',
  'A signature holds for the hours that it was given for.':
    'Eine Unterschrift gilt nur für die Stunden, die sie bestätigt hat.',
  'What was said when this shift began or was entered': 'Anmerkung zu Beginn oder beim Eintragen der Schicht',
  'edited by {0}': 'geändert von {0}',
  Commission: 'Provision',
  'Semi-monthly (1st & 15th)': 'Halbmonatlich (1. und 15.)',
  'per month': 'pro Monat',
  'per year': 'pro Jahr',
  'Loading résumé…': 'Lebenslauf wird geladen…',
  'On file:': 'Hinterlegt:',
  'Download résumé ↓': 'Lebenslauf herunterladen ↓',
  'upload a new file to replace it.': 'zum Ersetzen eine neue Datei hochladen.',
  'Résumé on file.': 'Lebenslauf hinterlegt.',
  'Résumé is over 10MB.': 'Der Lebenslauf ist größer als 10 MB.',
  'Résumé upload failed: {0}': 'Lebenslauf nicht hochgeladen: {0}',
  'Pay rate ({0}/hr)': 'Stundenlohn ({0}/Std.)',
  "Assigned to the warehouse crew — warehouse hours count in this person's payroll":
    'Im Lagerteam – Lagerstunden zählen bei dieser Person zum Lohn',
  "Couldn't archive {0}: {1}": '{0} nicht archiviert: {1}',
  "Couldn't restore {0}: {1}": '{0} nicht wiederhergestellt: {1}',
  'on leave': 'beurlaubt',
  terminated: 'ausgeschieden',
  '#/#h this wk ⚠ OT': '#/# Std. diese Woche ⚠ ÜS',
  '# / #h this wk ⚠ OT': '# / # Std. diese Woche ⚠ ÜS',
  'Photo #': 'Foto #',
  'Ship short: {0}': 'Unvollständig liefern: {0}',
  'Packed: {0}': 'Gepackt: {0}',
  'Signatures: {0}': 'Unterschriften: {0}',
  'Mark reimbursed: {0}': 'Als erstattet melden: {0}',
  'Under warranty: {0}': 'In Garantie: {0}',
  'Approve {0}': 'Genehmigen: {0}',
  'Remove {0}': 'Entfernen: {0}',
  'Select {0}': 'Auswählen: {0}',
  'Use {0}': '{0} übernehmen',
  'Download {0}': '{0} herunterladen',
  'Clock in {0}': 'Einstempeln: {0}',
  'Clock out {0}': 'Ausstempeln: {0}',
  'supervision light': 'wenig Anleitung',
  supervised: 'angeleitet',

  // Console, settings and a new business
  'See who created, edited, printed, emailed or paid this record':
    'Zeigt, wer das angelegt, geändert, gedruckt, gesendet oder bezahlt hat',
  'who did what, and when.': 'wer was wann getan hat.',
  'The history could not be loaded. Close it and try again.':
    'Der Verlauf konnte nicht geladen werden. Schließen Sie ihn und versuchen Sie es noch einmal.',
  'No recorded activity yet for this record. New actions (create, edit, print, email, payment) will appear here.':
    'Noch nichts vermerkt. Neues (anlegen, ändern, drucken, senden, bezahlen) erscheint hier.',
  'Your settings could not be loaded, so menus and names may look different. Reload to try again.':
    'Ihre Einstellungen konnten nicht geladen werden, Menüs und Namen sehen vielleicht anders aus. Laden Sie neu.',
  'This app is for the office. Use the crew app to clock in.':
    'Diese App ist fürs Büro. Zum Einstempeln gibt es die Team-App.',
  "This app is for whoever keeps the books. Ask the owner if that's you.":
    'Diese App ist für die Buchhaltung. Fragen Sie den Inhaber, ob Sie das sind.',
  'Enter your email above first.': 'Geben Sie zuerst oben Ihre E-Mail-Adresse ein.',
  'Sending reset…': 'Link wird gesendet…',
  'Your account could not be loaded. Check your connection, then sign in again.':
    'Ihr Konto konnte nicht geladen werden. Prüfen Sie die Verbindung und melden Sie sich neu an.',
  'Your settings could not be loaded. Check your connection, then sign in again.':
    'Ihre Einstellungen konnten nicht geladen werden. Prüfen Sie die Verbindung und melden Sie sich neu an.',
  'Your account could not be loaded': 'Ihr Konto konnte nicht geladen werden',
  'Nothing is lost. Check your connection, then try again.':
    'Nichts ist verloren. Prüfen Sie die Verbindung und versuchen Sie es noch einmal.',
  'There is no such business': 'Diesen Betrieb gibt es nicht',
  'It may have been deleted, or you may not work in it.': 'Er wurde vielleicht gelöscht, oder Sie gehören nicht dazu.',
  'Account suspended': 'Konto gesperrt',
  'Your account has been suspended. Please contact Wrenfold Bookkeeping.':
    'Ihr Konto ist gesperrt. Bitte wenden Sie sich an Wrenfold Bookkeeping.',
  '{0} has been suspended. Please contact Wrenfold Bookkeeping.':
    '{0} ist gesperrt. Bitte wenden Sie sich an Wrenfold Bookkeeping.',
  'This business': 'Dieser Betrieb',
  'Open your own business': 'Eigenen Betrieb öffnen',
  'e.g. Harbour Street Cleaning': 'z. B. Hafenstraße Reinigung',
  'A separate business on this same login — its own work type, customers and books. Switch between them anytime from the menu.':
    'Ein eigener Betrieb unter derselben Anmeldung, mit eigenem Gewerk, eigenen Kunden und Büchern. Wechseln Sie jederzeit im Menü.',
  'Creating…': 'Wird angelegt…',
  'Setting up your new business…': 'Ihr neuer Betrieb wird eingerichtet…',
  'Created ✓ Opening it…': 'Angelegt ✓ Wird geöffnet…',
  'My business': 'Mein Betrieb',
  "Your company profile could not be loaded, so it can't be changed now. Reload to try again.":
    'Das Firmenprofil konnte nicht geladen werden und ist jetzt nicht änderbar. Laden Sie neu.',
  'The owner, admins and the bookkeeper keep the company profile.':
    'Inhaber, Administratoren und Buchhaltung pflegen das Firmenprofil.',
  'The owner, admins and the bookkeeper keep these settings.':
    'Inhaber, Administratoren und Buchhaltung pflegen diese Einstellungen.',
  'The owner and admins decide where your customers pay.':
    'Inhaber und Administratoren legen fest, wohin Ihre Kunden zahlen.',
  'Saved ✓ Amounts are in {0} from now on; none was converted.':
    'Gespeichert ✓ Beträge gelten ab jetzt in {0}; umgerechnet wurde nichts.',
  'Download ↓': 'Herunterladen ↓',
  'Notifications are blocked for this site in the browser — allow them in the address-bar site settings, then reload.':
    'Der Browser blockiert Mitteilungen dieser Seite. Erlauben Sie sie neben der Adresszeile und laden Sie neu.',
  'e.g. plumber': 'z. B. Installateur',
  'What happened, or what would have helped': 'Was geschah oder was geholfen hätte',
  'Three questions about crew shortages. It shapes what we build next for you.':
    'Drei Fragen zum Fachkräftemangel. Ihre Antworten bestimmen, was wir als Nächstes bauen.',
  'Pick one answer for each of the three questions.': 'Wählen Sie zu jeder der drei Fragen eine Antwort.',
  'Thanks — that helps us build the right thing.': 'Danke – so bauen wir das Richtige.',
  'The first steps could not be read': 'Die ersten Schritte konnten nicht geladen werden',
  'Link copied ✓ — share it or add it to your website.':
    'Link kopiert ✓ Teilen Sie ihn oder setzen Sie ihn auf Ihre Website.',
  'Service-request link copied': 'Link für Serviceanfragen kopiert',
  'Your request links could not be made: {0}': 'Ihre Anfragelinks wurden nicht erstellt: {0}',
  'Status of {0}': 'Stand: {0}',
  'Creates the job with this customer, the kind of work and the request notes already filled':
    'Legt den Auftrag an, mit Kunde, Art der Arbeit und Anfrage schon ausgefüllt',
  'this request': 'diese Anfrage',
  'Quote request': 'Angebotsanfrage',
  'homeowner referral': 'von Hausbesitzer empfohlen',
  "Couldn't open the job: {0}": 'Der Auftrag wurde nicht angelegt: {0}',
  'Job created': 'Auftrag angelegt',
  'Project created': 'Projekt angelegt',
  'suggested: {0}': 'Vorschlag: {0}',
  'Open as a project (starts in the pipeline at Acquisition & Estimate, no date)':
    'Als Projekt anlegen (beginnt bei Akquise und Angebot, ohne Datum)',
  'See reports': 'Berichte ansehen',
  'See expenses': 'Ausgaben ansehen',
  'See receivables': 'Offene Forderungen ansehen',
  'See invoices': 'Rechnungen ansehen',
  'There was no answer in time.': 'Es kam nicht rechtzeitig eine Antwort.',
  "Branding saved ✓ — it's live across the app now.": 'Firmenauftritt gespeichert ✓ Er gilt jetzt überall.',
  'Logo upload failed: {0}': 'Logo nicht hochgeladen: {0}',
  'Pending approval': 'Wartet auf Genehmigung',
  'Preparing…': 'Wird vorbereitet…',
  'Nothing to export yet.': 'Noch nichts zu exportieren.',
  'Exported # row': '# Zeile exportiert',
  'Exported # rows': '# [Zeile|Zeilen] exportiert',
  'The export failed because your records could not be read. No file was made — try again.':
    'Der Export schlug fehl, weil Ihre Daten nicht abrufbar waren. Es gibt keine Datei – versuchen Sie es noch einmal.',
  "Your settings could not be loaded, so they can't be changed now.":
    'Ihre Einstellungen konnten nicht geladen werden und sind jetzt nicht änderbar.',
  'Saved ✓ — the app now speaks “{0}” and shows the views that fit.':
    'Gespeichert ✓ Die App richtet sich jetzt nach „{0}“ und zeigt die passenden Seiten.',
  'Enter a name and rate.': 'Geben Sie Name und Satz ein.',
  'Enter a label and days.': 'Geben Sie Bezeichnung und Tage ein.',
  'Enter a category name.': 'Geben Sie einen Namen für die Kategorie ein.',
  'Default categories loaded': 'Übliche Kategorien geladen',
  '{0} default categories loaded': 'Kategorien geladen: {0}',
  'Saved ✓ — refresh to update your menu.': 'Gespeichert ✓ Laden Sie neu, dann stimmt das Menü.',
  'Preferences saved': 'Einstellungen gespeichert',
  'Preferences saved ✓ Lower numbers were given out before, so numbering goes on as shown.':
    'Einstellungen gespeichert ✓ Kleinere Nummern sind schon vergeben, darum geht es weiter wie angezeigt.',
  '✓ Stripe connected — you can now take card payments.':
    '✓ Stripe ist verbunden – Sie können Kartenzahlungen annehmen.',
  'Stripe connection failed. Please try again.': 'Stripe ließ sich nicht verbinden. Bitte noch einmal.',
  'Stripe connection was cancelled.': 'Die Verbindung mit Stripe wurde abgebrochen.',
  'Saved ✓ But invoices show no Pay button, because the link doesn’t begin with https://.':
    'Gespeichert ✓ Rechnungen zeigen aber keinen Bezahlknopf, weil der Link nicht mit https:// beginnt.',
  'Not connected': 'Nicht verbunden',
  'Connect your own Stripe to charge the exact invoice amount, paid straight to you — fully automatic.':
    'Verbinden Sie Ihr Stripe-Konto: Der genaue Rechnungsbetrag geht direkt an Sie, ganz von selbst.',
  'Linked — finish Stripe onboarding': 'Verbunden – Anmeldung bei Stripe abschließen',
  'Stripe needs a few more details before it can accept payments. Click below to finish.':
    'Stripe braucht noch ein paar Angaben, bevor Zahlungen möglich sind. Klicken Sie unten.',
  "Couldn't reach Stripe Connect: {0}": 'Stripe Connect ist nicht erreichbar: {0}',
  "Stripe Connect isn't set up yet. Ask the admin to finish Connect setup.":
    'Stripe Connect ist noch nicht eingerichtet. Bitten Sie den Administrator, das abzuschließen.',
  'No referrals yet — share your link above.': 'Noch keine Empfehlungen – teilen Sie Ihren Link oben.',
  "That couldn't be saved. Try again.": 'Das wurde nicht gespeichert. Versuchen Sie es noch einmal.',
  "That code wasn't found, or this account is past the window for adding one. Check the code with whoever invited you — if it's right, contact support and we'll sort it out.":
    'Diesen Code gibt es nicht, oder die Frist dafür ist vorbei. Fragen Sie, wer Sie eingeladen hat. Stimmt er, melden Sie sich beim Support.',
  'Only the account owner can add a referral code.': 'Nur der Inhaber kann einen Empfehlungscode eintragen.',
  'Enter the referral code first.': 'Geben Sie zuerst den Code ein.',
  'the homeowner who referred you is now on record.': 'wer Sie empfohlen hat, ist jetzt vermerkt.',
  'your referrer will get credit.': 'wer Sie geworben hat, bekommt seine Gutschrift.',
  'You were referred by': 'Geworben von',
  '✓ — they earn while you stay subscribed.': '✓ Verdient mit, solange Ihr Abo läuft.',
  'No setting is called that.': 'Keine Einstellung heißt so.',
  'Only the account owner can manage users.': 'Nur der Inhaber verwaltet Benutzer.',
  'No team users yet. Invite one below.': 'Noch keine Benutzer. Laden Sie unten jemanden ein.',
  'The link that was sent to {0} will no longer work.': 'Der Link, der an {0} ging, gilt dann nicht mehr.',
  'Inviting…': 'Wird eingeladen…',
  'Enter an email.': 'Geben Sie eine E-Mail-Adresse ein.',
  'The console follows your answers for now, but they could not be saved, so you will be asked again':
    'Die Konsole richtet sich nach Ihren Antworten, gespeichert wurden sie aber nicht. Sie werden noch einmal gefragt',
  'Builds & renovations you run end to end, with subs': 'Neubau und Umbau aus einer Hand, mit Subunternehmern',
  'Plumbing, electrical, HVAC, roofing — service calls & installs':
    'Sanitär, Elektro, Heizung, Dach – Kundendienst und Einbau',
  'Janitorial & cleaning crews on routes': 'Reinigungsteams auf Tour',
  'Lawn care, landscaping & grounds': 'Rasen, Garten und Außenanlagen',
  'In-home care & recurring field visits': 'Häusliche Pflege und regelmäßige Besuche',
  'Guards on posts, patrol routes & alarm response': 'Wachposten, Streifen und Alarmeinsätze',
  'Your business name': 'Name Ihres Betriebs',
  'Tell us what kind of business you run — we’ll set the app up to fit, using your industry’s words and the right tools.':
    'Sagen Sie uns, was für einen Betrieb Sie führen – die App bekommt die passenden Begriffe und Werkzeuge.',
  'e.g. Lagos, California, Bavaria': 'z. B. Bayern, Kalifornien, Lagos',
  'e.g. Vancouver': 'z. B. Vancouver',
  '(sets your invoice currency)': '(bestimmt die Währung Ihrer Rechnungen)',
  'State / region': 'Bundesland / Region',
  '(optional — used on your invoices)': '(freiwillig, steht auf Ihren Rechnungen)',
  '(appears on your invoices)': '(steht auf Ihren Rechnungen)',
  'Pick the closest fit — it sets the wording and which sections you see, not what you can charge for. You can change it yourself later in Settings, so pick and carry on.':
    'Wählen Sie, was am besten passt: Das bestimmt Begriffe und Seiten, nicht, was Sie berechnen dürfen. Ändern können Sie es später in den Einstellungen.',
  'Renames: {0}': 'Benennt um: {0}',
  'Keeps the standard wording': 'Behält die üblichen Begriffe',
  'Hides {0}, {1}': 'Blendet aus: {0}, {1}',
  'Job roles: {0}': 'Rollen: {0}',
  '# expense categories': '# Ausgabenkategorien',
  'Setting up your workspace…': 'Ihr Arbeitsbereich wird eingerichtet…',
  'Please choose your province — it sets up your GST/PST so your invoices are right.':
    'Wählen Sie Ihre Provinz – sie bestimmt GST/PST auf Ihren Rechnungen.',
  'The name of your business could not be saved: {0}': 'Der Name Ihres Betriebs wurde nicht gespeichert: {0}',
  '# photo{1} · tap to view full size': '# [Foto|Fotos] · zum Vergrößern antippen',
  '{0}, clocked in {d}': '{0}, eingestempelt {d}',
  'Your setup is saved, but not every photo that you attached to it.':
    'Ihre Angaben sind gespeichert, aber nicht alle Fotos dazu.',
  Owner: 'Inhaber',
  'Cleaning & Janitorial': 'Reinigung',
  'General Contractor & Construction': 'Generalunternehmer und Bau',
  'Home Care & Field Visits': 'Häusliche Pflege',
  'Landscaping & Lawn Care': 'Garten- und Landschaftspflege',
  'Security & Patrol Services': 'Sicherheitsdienst',
  'Specialty Trade & Service': 'Handwerk und Kundendienst',
  'All field-service verticals': 'Alle Branchen',
}
