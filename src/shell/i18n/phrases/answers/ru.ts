/*
 * Supplies the Russian wording of the help answers, looked up by the English text. Sentences run
 * across several entries, so case, number and prepositions in one value depend on the value shown
 * before it. Nothing is computed here; what must hold is that the keys stay equal to the English
 * on the page and that the joined pieces read as correct Russian.
 */
import type { Phrases } from '../../phrasebook'

/**
 * Examples of what ties the pieces together: "Укажите" needs the accusative "свою провинцию" after
 * it, and "те, кто" is followed by the singular "ещё не подключился". "Входить нужно" leaves its
 * preposition to the next piece, which starts "именно с той почтой". "Человек будет в учёте" is
 * singular because the quoted choice before it speaks of one person. "Счёт" means an invoice in
 * most entries but the customer's bank account in "деньги идут на ваш счёт", so don't replace the
 * word throughout.
 */
export const phrases: Phrases = {
  // Help
  "My crew didn't get the invite, or can't sign in": 'Бригада не получила приглашение или не может войти',
  'Crews rarely read e-mail. After you add someone, send the invitation from the crew screen':
    'На объекте почту почти не читают. Добавив человека, отправьте приглашение со страницы «Команда»',
  'as a text from your own phone': 'по SMS со своего телефона',
  'Still locked out? They must sign in with': 'Всё равно не пускает? Входить нужно',
  'exactly the e-mail address you invited': 'именно с той почтой, которую вы пригласили',
  '. Another address makes another account.': '. С другим адресом получится другая учётная запись.',
  "A worker's pay shows $0, or their hours are missing": 'У работника зарплата $0 или пропали часы',
  "They signed in with another address than the one you invited, so their login isn't connected to the crew record that holds the hours.":
    'Человек вошёл не с приглашённого адреса, поэтому его вход не связан с записью в команде, где лежат часы.',
  'The crew roster marks everybody who': 'В списке «Команда» отмечены те, кто',
  "hasn't connected": 'ещё не подключился',
  '. Invite them again at the address they use.': '. Пригласите их ещё раз на адрес, которым они пользуются.',
  'Tax is wrong — no PST, or 0% on the invoice': 'Налог неверный: нет PST или 0 % в счёте',
  'Set your': 'Укажите',
  'province in Settings': 'свою провинцию в разделе «Настройки»',
  '. Until then no provincial rate is charged; afterwards new invoices split federal and provincial tax on their own.':
    '. До этого провинциальный налог не начисляется; потом новые счета сами разделяют федеральный и провинциальный.',
  "Invoices you already made don't change: a sent invoice is a record.":
    'Готовые счета не меняются: отправленный счёт — это документ.',
  'I want crew on payroll who will never use the app': 'Хочу платить тем, кто никогда не откроет приложение',
  'Add them in the crew roster as': 'На странице «Команда» выберите',
  'crew members without the app': '«Добавить человека (без приложения)»',
  '. They are on your books and in pay runs without an e-mail address or a login, and you log their hours.':
    '. Человек будет в учёте и в зарплате без почты и входа, а его часы записываете вы.',
  'How do I let customers pay an invoice online?': 'Как клиентам оплачивать счёт онлайн?',
  'Connect payouts in Settings.': 'Подключите Stripe в разделе «Настройки».',
  "Your invoices then carry a pay-now link, and the money goes to your account. Until then the link simply isn't there.":
    'Тогда в счетах есть ссылка для оплаты, и деньги идут на ваш счёт. До этого ссылки просто нет.',
  'Cancelling, refunds, or getting my data out': 'Отмена подписки, возврат денег или выгрузка данных',
  ': how to export, what happens to your data, and how to delete your account.':
    ': как выгрузить данные, что с ними будет и как удалить учётную запись.',
}
