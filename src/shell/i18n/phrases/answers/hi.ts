/*
 * Supplies the Hindi wording of the help answers, looked up by the English text. An answer is
 * spread over several entries, and the pieces appear in the order of the English page, whatever
 * order Hindi would prefer. The wording is therefore divided differently from the English, and a
 * single value often makes no full sentence. Read the neighbouring entries together before
 * changing one.
 */
import type { Phrases } from '../../phrasebook'

/**
 * Hindi puts the verb last, so it often lands in a later piece than in English: the invitation
 * sentence stops at "आमंत्रण", and "भेजें" follows in the piece about the text message. In the
 * same way "Set your" becomes just "पहले", while the next piece carries the whole instruction to
 * choose the province. Pieces that open with a full stop in English open with "।" here, which
 * closes the sentence begun before them. PST keeps its Latin letters, as do SMS and Stripe.
 */
export const phrases: Phrases = {
  // Help
  "My crew didn't get the invite, or can't sign in": 'टीम को आमंत्रण नहीं मिला, या वे साइन इन नहीं कर पाते',
  'Crews rarely read e-mail. After you add someone, send the invitation from the crew screen':
    'साइट पर लोग ईमेल कम ही पढ़ते हैं। किसी को जोड़ने के बाद “टीम” पेज से आमंत्रण',
  'as a text from your own phone': 'अपने फ़ोन से SMS में भेजें',
  'Still locked out? They must sign in with': 'फिर भी साइन इन नहीं हो रहा? उन्हें साइन इन करना है',
  'exactly the e-mail address you invited': 'ठीक उसी ईमेल पते से जिसे आपने बुलाया',
  '. Another address makes another account.': '। दूसरे पते से दूसरा खाता बन जाता है।',
  "A worker's pay shows $0, or their hours are missing": 'किसी कर्मचारी का वेतन $0 दिखता है, या उसके घंटे गायब हैं',
  "They signed in with another address than the one you invited, so their login isn't connected to the crew record that holds the hours.":
    'उन्होंने बुलाए गए पते की जगह दूसरे पते से साइन इन किया, इसलिए उनका लॉगिन टीम के उस रिकॉर्ड से नहीं जुड़ा जिसमें घंटे हैं।',
  'The crew roster marks everybody who': '“टीम” की सूची में दिखता है कि कौन',
  "hasn't connected": 'अभी नहीं जुड़ा',
  '. Invite them again at the address they use.': '। उन्हें उसी पते पर फिर बुलाएँ जिसे वे इस्तेमाल करते हैं।',
  'Tax is wrong — no PST, or 0% on the invoice': 'टैक्स ग़लत है: PST नहीं, या बिल पर 0%',
  'Set your': 'पहले',
  'province in Settings': 'सेटिंग में अपना प्रांत चुनें',
  '. Until then no provincial rate is charged; afterwards new invoices split federal and provincial tax on their own.':
    '। तब तक प्रांत का टैक्स नहीं लगता; उसके बाद नए बिल संघीय और प्रांतीय टैक्स अपने-आप अलग दिखाते हैं।',
  "Invoices you already made don't change: a sent invoice is a record.": 'बने हुए बिल नहीं बदलते: भेजा गया बिल एक रिकॉर्ड है।',
  'I want crew on payroll who will never use the app': 'मुझे ऐसे लोगों को वेतन देना है जो ऐप कभी नहीं चलाएँगे',
  'Add them in the crew roster as': '“टीम” पेज पर चुनें',
  'crew members without the app': '“सदस्य जोड़ें (बिना ऐप)”',
  '. They are on your books and in pay runs without an e-mail address or a login, and you log their hours.':
    '। वे बिना ईमेल और लॉगिन के आपकी बही और वेतन में रहते हैं, और उनके घंटे आप दर्ज करते हैं।',
  'How do I let customers pay an invoice online?': 'ग्राहक बिल का भुगतान ऑनलाइन कैसे करें?',
  'Connect payouts in Settings.': 'सेटिंग में Stripe जोड़ें।',
  "Your invoices then carry a pay-now link, and the money goes to your account. Until then the link simply isn't there.":
    'तब आपके बिलों में भुगतान का लिंक होता है और पैसा आपके खाते में जाता है। तब तक लिंक नहीं दिखता।',
  'Cancelling, refunds, or getting my data out': 'रद्द करना, रिफ़ंड, या अपना डेटा निकालना',
  ': how to export, what happens to your data, and how to delete your account.':
    '— निर्यात कैसे करें, आपके डेटा का क्या होता है और खाता कैसे हटाएँ।',
}
