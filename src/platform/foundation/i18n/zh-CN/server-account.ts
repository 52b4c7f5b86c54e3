/*
 * Supplies the Chinese text for choosing a model, signing in and out, desktop client failures and
 * the native permission dialogs. Some entries are not written here but read from a shared setup
 * table, which keeps their wording the same wherever that table is used. For this reason
 * SETUP_TEXTS is an ordinary import that is needed at run time, while the other two imports are
 * types only.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import { SETUP_TEXTS } from '../../../../common/setup-texts.ts';
import type en from '../en/server-account.ts';

/**
 * The Chinese row is picked once, when the module loads, and the entries below read their strings
 * from it at that moment. Without a zh-CN row the first property read would throw and the whole
 * catalogue would fail to load. To reword one of these entries, edit the shared table, bearing in
 * mind that its other readers change too.
 */
const shared = SETUP_TEXTS['zh-CN'];

/**
 * The shared names do not always match the keys here: setupEnvLocked feeds web.logoutEnvLocked,
 * and setupBrowserMissingCode feeds web.setupBrowserPageMissingCode, so search for both when
 * renaming. settingsInvalid ends in a colon and needs the list of settings after it. windowFailed
 * puts the advice on a new line after {error}, which keeps it readable when the error is long.
 * nativeAlwaysHint quotes the button label from nativeAllowAlways, so the two must be changed
 * together.
 */
export default {
  'web.configKeyInvalid': '“{key}”不是有效的设置项。',
  'web.modelEmpty': '请先选择模型。',
  'web.modelTestTimeout': shared.setupModelTimeout,
  'web.modelEffortUnsupported': '该模型没有可选的推理强度。',
  'web.modelEffortInvalid': '该模型不支持推理强度“{effort}”，可选：{allowed}。',

  'web.setupKeyRequired': shared.setupKeyRequired,
  'web.setupModelRequired': shared.setupModelRequired,
  'web.setupProbeTimeout': '已登录，但模型没有及时响应，请稍后再试。',
  'web.setupProbeInsufficientBalance': '已登录，但余额不足，充值后即可开始对话。',
  'web.setupProbeFailed': '已登录，但暂时无法调用模型：{message}',

  'web.setupBrowserUnsupported': shared.setupBrowserUnsupported,
  'web.setupBrowserRemote': shared.setupBrowserRemote,
  'web.setupBrowserExpired': '本次登录已过期或已被使用，请回到 VovazoRE 重新发起。',
  'web.setupBrowserCodeInvalid': '登录授权码无效（{message}）。',
  'web.setupBrowserNetwork': '无法连接登录服务（{message}）。',
  'web.setupBrowserFailed': '登录未能完成（{message}）。',
  'web.setupBrowserPageTitle': '登录 VovazoRE',
  'web.setupBrowserPageDone': '登录成功',
  'web.setupBrowserPageDoneHint': '现在可以关闭此页面，回到 VovazoRE。',
  'web.setupBrowserPageFail': '登录未完成',
  'web.setupBrowserPageFailHint': '请回到 VovazoRE 重试。',
  'web.setupBrowserPageForbidden': '请在运行 VovazoRE 的电脑上完成登录。',
  'web.setupBrowserPageMissingCode': shared.setupBrowserMissingCode,

  'web.logoutNotLoggedIn': '当前未登录。',
  'web.logoutEnvLocked': shared.setupEnvLocked,
  'web.desktopLogoutFirst': shared.setupLogoutFirst,
  'web.desktopIdentityMissing': shared.setupIdentityMissing,
  'web.desktopTermsRequired': shared.setupTermsRequired,
  'web.desktopKessamLocked': '该设置由登录状态决定，不能手动修改。',

  'desktopClient.invalidImages': '无法发送这些截图，请检查格式、大小和数量。',
  'desktopClient.invalidService': '支持服务的地址无效。',
  'desktopClient.invalidFeedback': '反馈内容为空或过长。',
  'desktopClient.previewRequired': '请先预览反馈内容，再发送。',
  'desktopClient.notConfigured': '当前版本未配置该服务。',
  'desktopClient.feedbackFailed': '反馈发送失败，请稍后重试。',
  'desktopClient.unsupported': '此功能仅限在本机的桌面客户端中使用。',
  'desktopClient.notReady': '更新尚未准备好。',
  'desktopClient.invalidAction': '桌面客户端不支持该操作。',
  'desktopClient.failed': '操作失败，请稍后重试。',

  'desktopClient.startFailed': 'VovazoRE 未能启动。请先关闭此窗口，再重新尝试。',
  'desktopClient.instanceRunning': '另一个 VovazoRE 正在使用同一份数据，请先退出它，再重新打开。',
  'desktopClient.settingsInvalid': '以下安全设置无效，请在 {file} 中更正：',
  'desktopClient.noDisplay':
    '当前环境没有可以显示窗口的屏幕。请在桌面会话中运行，或改用 “ostrel web”，再用任意浏览器打开它给出的地址。',
  'desktopClient.noBrowser':
    '显示窗口需要 Chrome、Chromium、Edge 或 Brave。请安装其中一个，或在 {file} 中设置 browser.executablePath；也可以改用 “ostrel web”，再用任意浏览器打开它给出的地址。',
  'desktopClient.windowFailed':
    '无法打开窗口：{error}\n请更新浏览器，或在 {file} 中用 browser.executablePath 指定另一个；也可以改用 “ostrel web”，再用任意浏览器打开它给出的地址。',

  'web.nativeToolTitle': '允许此应用使用工具吗？',
  'web.nativeActionTitle': '允许此操作吗？',
  'web.nativeConfigTitle': '要更改工作区吗？',
  'web.nativeAccessTitle': '要开启完全访问吗？',
  'web.nativeApp': '应用：{value}',
  'web.nativeRequest': '工具：{value}',
  'web.nativeWorkspace': '工作区：{value}',
  'web.nativeArgs': '调用参数：{value}',
  'web.nativeActionSummary': '需要你的许可才能继续。',
  'web.nativeAccessSummary':
    '开启后，智能体在本对话中执行命令、修改文件时将不再询问你。请仅在信任当前任务时开启，离开对话后会自动关闭。',
  'web.nativeDeny': '拒绝',
  'web.nativeAllowOnce': '允许一次',
  'web.nativeAllowChat': '在本对话中允许',
  'web.nativeAllowAlways': '始终允许',
  'web.nativeAlwaysHint': '选择“始终允许”后，所有应用都可以直接使用该工具，不再询问。',
} satisfies Translation<typeof en>;
