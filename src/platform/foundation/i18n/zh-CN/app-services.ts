/*
 * Supplies the Simplified Chinese text for approving and starting an app's background service, for
 * installing the terminal component, and for labelling the service as a process. The table holds
 * plain strings and no logic. Both type imports are erased at runtime, so the English table takes
 * part in the compile-time check and is not loaded from here.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/app-services.ts';

/**
 * Tokens in braces are stored as literal text, and nothing here fills them in, so keep their
 * spelling when rewording. With pkg = x and status = 1, ptyInstallFailed reads "安装 x 失败（npm 退出状态为
 * 1）。". Node.js 24 and the 10 minutes in ptyTimeout are typed into the sentence, not passed in, so
 * they must be edited by hand if the behaviour they describe changes.
 */
export default {
  'services.nodeMissing':
    '此应用的后台服务需要 Node.js，但没有找到。请安装 Node.js 24 或更高版本，或用 OSTREL_NODE_BIN 指定其位置。',
  'services.notAllowed': '{name} 的后台服务未获准启动。',
  'services.startConfirm':
    '启动后台服务，它会在窗口打开期间一直运行。之所以询问，是因为该应用的文件是新的，或在你允许之后有过改动。允许后，只要文件不再改动，就不会再次询问。\n文件夹：{dir}',
  'services.ptyBundledMissing':
    '终端组件不可用。桌面版中只有内置终端可以使用它；如果你打开的正是内置终端，请重新安装 VovazoRE。',
  'services.ptyInstalling': '正在安装终端组件（{pkg}），仅首次需要…',
  'services.ptyReady': '终端组件已就绪。',
  'services.ptyTimeout': '安装 {pkg} 超过 10 分钟，已中止。请检查网络后重试。',
  'services.ptyNoNpm': '安装 {pkg} 需要 npm，但无法运行：{message}',
  'services.ptyInstallFailed': '安装 {pkg} 失败（npm 退出状态为 {status}）。',
  'services.ptyUnloadable': '{pkg} 已安装但无法加载：其原生模块与当前系统或 Node.js 版本不匹配。',
  'web.proc.app': '应用服务：{name}',
  'web.proc.appRole': '在后台为应用工作',
  'web.mountNameInvalid': '无法使用该文件夹名称，请重命名后再添加。',
} satisfies Translation<typeof en>;
