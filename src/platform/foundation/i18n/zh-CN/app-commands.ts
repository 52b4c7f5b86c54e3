/*
 * Chinese wording for the commands that list, create, check, run, export, import and remove apps.
 * The English table is imported as a type only: it lays down which keys and placeholders are
 * required, and adds nothing to load at run time. A lookup takes a text by its key and fills in
 * the values, so {name} "notes" and {count} 2 turn `ostrel.appRestarted` into "已重启 notes（通知了 2
 * 个桌面）。".
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/app-commands.ts';

/**
 * The `satisfies` clause at the end compares this table with the English one at compile time, so a
 * key missing here, or a text that drops a required placeholder, is an error; placeholders may
 * change places. What the type cannot check is literal text: subcommands, options such as --shot
 * and --force, and names like SKILL.md, mount and selfTest are typed or looked up as they stand
 * and must stay untranslated, while argument labels such as <名称> may be translated. In
 * `ostrel.appImported`, {replaced} follows the full stop directly, so an empty value leaves no
 * gap.
 */
export default {
  'ostrel.appUsage':
    '用法：\n  app list\n  app info <名称>\n  app new <名称> [标题]\n  app check <名称>\n  app verify <名称> [--shot] [--keep] [--desktop|--cdp]\n  app open|close|restart <名称>\n  app export <名称> [--out <路径>]\n  app import <文件.opx> [--force]\n  app remove <名称>',
  'ostrel.appNotFound': '没有名为“{name}”的应用。可用“app list”查看名称；从仓库安装的应用以“mivo.”开头。',
  'ostrel.appTagBuiltin': '【内置】',
  'ostrel.appTagBundled': '【随附】',
  'ostrel.appTagMivo': '【来自仓库】',
  'ostrel.appListBuiltinHeader': '内置应用（{count} 个）：',
  'ostrel.appListOstrelHeader': '其他应用（{count} 个）：',
  'ostrel.appNone': '还没有其他应用。可用“app new <名称>”创建。',
  'ostrel.appInfoBuiltin': '{icon} {name}（{title}）是内置应用。源码仅供阅读，请勿修改：{appFile}',
  'ostrel.appInfo':
    '名称：{name}\n标题：{title}\n图标：{icon}\n窗口：{window}\n描述：{description}\n目录：{dir}\n源码：{appFile}',

  'ostrel.appNameInvalid': '“{name}”不能用作应用名称。名称请用英文字母、数字和连字符，其后的标题可以用任何语言。',
  'ostrel.appExists': '名称“{name}”已被占用。请换一个，或直接修改那个应用。',
  'ostrel.appMetaConflict':
    '应用未创建：{reasons}。新应用的初始图标都是 🧩，若之前的应用还在用它，请先在那个应用的 SKILL.md 里换掉。',
  'ostrel.appCreateFailed': '无法创建应用：{message}',
  'ostrel.appCreated':
    '已在 {dir} 创建 {name}（{title}），初始版本已可运行。请编辑 {appFile}，在 SKILL.md 中换上它自己的图标和描述，然后运行“app check {name}”和“app verify {name} --shot”。',
  'ostrel.appRemoved': '已删除 {name} 及其目录 {dir}。',
  'ostrel.appRemoveForbidden': '不能删除 {name}：它随程序提供，或位于不属于本系统的技能目录。',
  'ostrel.appRemoveFailed': '无法删除应用：{message}',

  'ostrel.appRunConfirm':
    '是否运行应用 {name}？它能在此桌面上执行你能执行的一切操作，且其文件是新的，或在你允许之后有过改动。在本次对话中开发该应用期间，不会再次询问。\n文件夹：{dir}',
  'ostrel.appRunDenied': '用户未允许运行 {name}。请在不运行它的情况下继续，或向用户说明运行的原因。',
  'ostrel.appControlUnsupported':
    '此操作需要桌面，而当前会话没有。这里可以用“app check”；其余操作请用户先启动“ostrel web”。',
  'ostrel.appControlNoDesktop': '没有桌面正在显示这个会话，无法操作 {name}。请用户打开桌面后再试。',
  'ostrel.appOpened': '已打开 {name}（通知了 {count} 个桌面）。',
  'ostrel.appClosed': '已关闭 {name}（通知了 {count} 个桌面）。',
  'ostrel.appRestarted': '已重启 {name}（通知了 {count} 个桌面）。',
  'ostrel.appCheckBuiltin': '{name} 是内置应用，没有可供检查的独立应用包。',
  'ostrel.appVerifyTimeout': '验证超时。请检查是否有死循环，或 mount、selfTest 中是否有永不结束的等待。',
  'ostrel.appVerifyNoBrowser': '无法启动用于验证的浏览器。可加上 --desktop 重试，改用用户已打开的桌面。{error}',
  'ostrel.appSelfTestMissing': '应用没有自测。请在默认导出的对象中加上 selfTest 函数，为每项主要功能写一个用例。',
  'ostrel.appSelfTestFailed': '自测未通过。请修复失败用例的原因，然后重新验证。',
  'ostrel.appVerifyScreenshotFailed': '截图失败。请重新验证，或去掉 --shot。',

  'ostrel.appExportForbidden': '不能导出 {name}：只有用户自己的应用和从仓库安装的应用可以导出。',
  'ostrel.appExported': '已将 {name} {version} 导出到 {path}（{count} 个文件，{kb} KB），其中不含应用保存的数据。',
  'ostrel.appExportFailed': '无法导出 {name}：{message}',
  'ostrel.appImportNotFound': '文件 {path} 不存在。',
  'ostrel.appImportInvalid': '{path} 不是有效的应用包：{message}',
  'ostrel.appImportCheckFailed': '{path} 中的应用未通过检查，没有安装：{reasons}',
  'ostrel.appImportExists':
    '{name} 已安装，版本为 {oldVersion}；包内版本为 {newVersion}。如果用户确认要替换，请加上 --force 重试。',
  'ostrel.appImported': '已将 {name} {version} 安装到 {dir}（{count} 个文件）。{replaced}',
  'ostrel.appImportReplaced': '原有版本已被替换。',
  'ostrel.appImportFailed': '无法安装 {path}：{message}',
} satisfies Translation<typeof en>;
