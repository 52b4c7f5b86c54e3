/*
 * Gives the Simplified Chinese text a chat channel needs around a conversation: pairing a new
 * chat, asking for approval, reporting how a turn ended and running setup. Pairing spans two
 * places, as pairPrompt answers in the chat while pairNotice shows the code on the desktop, and
 * the user carries the code from one to the other.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/channel-host.ts';

/**
 * The approval prompts tell the user to answer 允许 and say that anything else counts as a refusal,
 * so that word must stay in step with whatever reads the reply. The group variant also asks for an
 * @ mention, both to allow and to refuse. The approval time is a token, so seconds = 60 gives "请在
 * 60 秒内", whereas the 10 minutes for pairing and for the lockout are fixed in the sentences and
 * will not follow a changed setting.
 */
export default {
  'plugins.connectionInUse': '此渠道的连接正由另一个 VovazoRE 进程使用，空出后本进程会自动接管。',
  'plugins.startFailed': '渠道 {name} 启动失败：{message}',
  'plugins.invalidPlugin': '插件 {name} 加载失败：{message}',
  'plugins.pairPrompt': '此会话尚未配对。VovazoRE 桌面的通知中心里有一个 {digits} 位配对码，请在 10 分钟内发到这里。',
  'plugins.pairNoticeTitle': '有会话请求配对',
  'plugins.pairNotice':
    '配对码：{code}。请在 10 分钟内从 {plugin} 的会话 {peer} 发送。发送者将能指挥你的智能体，如非本人操作请忽略。',
  'plugins.paired': '配对成功，有什么可以帮你？',
  'plugins.pairCodeWrong': '配对码不正确，请核对桌面通知后重试。',
  'plugins.pairLocked': '错误次数过多，请 10 分钟后再试。',
  'plugins.askPrompt': '需要你批准：\n{text}\n\n请在 {seconds} 秒内回复“允许”。回复其他内容视为拒绝。',
  'plugins.askPromptInGroup':
    '需要你批准：\n{text}\n\n请在 {seconds} 秒内 @我 并回复“允许”。@我 并回复其他内容视为拒绝。',
  'plugins.askAllowed': '已允许。',
  'plugins.askDenied': '已拒绝。',
  'plugins.askTimeout': '未在限定时间内收到回复，已拒绝该请求。',
  'plugins.pushUnavailable': '插件 {name} 不能主动发送消息，无法请求批准。',
  'plugins.queueFull': '之前的消息还在处理中，请稍后再发送这一条。',
  'plugins.turnError': '出错了：{message}',
  'plugins.turnStopped': '（已中止，未完成。）',
  'plugins.turnLost': '我在回复你上一条消息之前重启了。如果仍需要回复，请再发一次。',
  'plugins.stepLimit': '（已达到单轮步数上限。回复“继续”，我会接着做。）',
  'plugins.noReply': '（已完成，没有文字回复。）',
  'plugins.setupUnsupported': '插件 {name} 没有配置向导，请在 config.json 中手动填写凭据。',
  'plugins.setupScan': '请打开或扫描此链接以连接{name}：{url}',
  'plugins.setupDone': '{name}已配置完成并启用。',
  'plugins.setupFailed': '{name}配置失败：{message}',
} satisfies Translation<typeof en>;
