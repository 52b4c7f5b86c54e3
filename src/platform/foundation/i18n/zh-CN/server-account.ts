import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/server-account.ts';

export default {
  'web.configKeyInvalid': '“{key}”不是有效的设置项。',
  'web.modelEmpty': '请先选择模型。',
  'web.modelTestTimeout': '模型在 30 秒内没有响应。',
  'web.modelEffortUnsupported': '该模型没有可选的推理强度。',
  'web.modelEffortInvalid': '该模型不支持推理强度“{effort}”，可选：{allowed}。',

  'web.setupKeyRequired': '请输入 API 密钥。',
  'web.setupModelRequired': '请输入模型名称。',
  'web.setupProbeTimeout': '已登录，但模型没有及时响应，请稍后再试。',
  'web.setupProbeInsufficientBalance': '已登录，但余额不足，充值后即可开始对话。',
  'web.setupProbeFailed': '已登录，但暂时无法调用模型：{message}',

  'web.setupBrowserUnsupported': '该服务商不支持浏览器登录，请改为粘贴 API 密钥。',
  'web.setupBrowserRemote': '浏览器登录只能在运行 VovazoRE 的电脑上使用，请改为粘贴 API 密钥。',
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
  'web.setupBrowserPageMissingCode': '没有收到登录授权码，可能是授权被取消了。请回到 VovazoRE 重试。',

  'web.logoutNotLoggedIn': '当前未登录。',
  'web.logoutEnvLocked': '当前密钥来自环境变量 KESSAM_API_KEY。如需切换账号，请清除该变量后重启。',
  'web.desktopLogoutFirst': '已经登录或正在登录。如需使用其他账号，请先退出登录。',
  'web.desktopIdentityMissing': '无法确认该密钥属于哪个账号，请改用浏览器登录。',
  'web.desktopTermsRequired': '请先同意服务条款和隐私政策。',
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
} satisfies Translation<typeof en>;
