/*
 * Supplies the Chinese wording of the help answers, looked up by the English text. The pieces of a
 * sentence are replaced one by one and keep their places on the page, so each value is worded to
 * join the one before and after it.
 */
import type { Phrases } from '../../phrasebook'

/**
 * The action often moves to the second piece: the invitation sentence stops after "页面", and "发送邀请"
 * comes with the text message. "尚未连接的人" ends in its noun, which completes "名单会标出". Pieces that
 * continue a sentence open with full-width "。" or "：" in place of the English mark. The characters
 * are simplified, matching the zh-CN that is requested from the translation service for zh.
 */
export const phrases: Phrases = {
  // Help
  "My crew didn't get the invite, or can't sign in": '班组没收到邀请，或无法登录',
  'Crews rarely read e-mail. After you add someone, send the invitation from the crew screen':
    '工地上的人很少看邮件。添加成员后，请在“团队”页面',
  'as a text from your own phone': '用您自己的手机以短信发送邀请',
  'Still locked out? They must sign in with': '仍然无法登录？登录时必须使用',
  'exactly the e-mail address you invited': '您邀请时填写的那个邮箱',
  '. Another address makes another account.': '。换一个邮箱，就是另一个账户。',
  "A worker's pay shows $0, or their hours are missing": '某位员工的工资显示 $0，或工时缺失',
  "They signed in with another address than the one you invited, so their login isn't connected to the crew record that holds the hours.":
    '他登录时用的不是受邀的邮箱，所以该登录没有连接到记有工时的团队记录。',
  'The crew roster marks everybody who': '“团队”名单会标出',
  "hasn't connected": '尚未连接的人',
  '. Invite them again at the address they use.': '。请向他们实际使用的邮箱重新发出邀请。',
  'Tax is wrong — no PST, or 0% on the invoice': '税不对：没有 PST，或发票上是 0%',
  'Set your': '请先',
  'province in Settings': '在“设置”中填写您的省份',
  '. Until then no provincial rate is charged; afterwards new invoices split federal and provincial tax on their own.':
    '。在此之前不收省税；之后新发票会自动分列联邦税和省税。',
  "Invoices you already made don't change: a sent invoice is a record.": '已开的发票不会改变：发出的发票就是凭证。',
  'I want crew on payroll who will never use the app': '我要给从不使用应用的人发工资',
  'Add them in the crew roster as': '在“团队”页面选择',
  'crew members without the app': '“添加成员（无应用）”',
  '. They are on your books and in pay runs without an e-mail address or a login, and you log their hours.':
    '。他们无需邮箱或登录，也会计入账簿和工资，工时由您录入。',
  'How do I let customers pay an invoice online?': '怎样让客户在线支付发票？',
  'Connect payouts in Settings.': '在“设置”中连接 Stripe。',
  "Your invoices then carry a pay-now link, and the money goes to your account. Until then the link simply isn't there.":
    '之后您的发票会带有付款链接，款项直接进入您的账户。在此之前不会有这个链接。',
  'Cancelling, refunds, or getting my data out': '取消订阅、退款或导出我的数据',
  ': how to export, what happens to your data, and how to delete your account.':
    '：如何导出、您的数据如何处理，以及如何删除账户。',
}
