/*
 * Supplies the Chinese refusals for file path checks and for web requests. Many of them also name
 * an allowed alternative, so that the model can change course instead of repeating the call.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/security.ts';

/**
 * Keep the degrees of refusal apart: the audit log is closed even with full access, startup files
 * and .git are closed without it, and paths outside the workspace need the user's approval.
 * Blurring them would make the model ask for consent that cannot help. Setting names such as
 * security.fetchAllowHosts stay literal so the user can find them, and the limit of 20 redirects
 * is typed out, so it must follow the code that counts them.
 */
export default {
  'security.invalidPath': '路径为空或不是文本。请提供相对于工作区的路径，或绝对路径。',
  'security.writeAuditLogDenied': '审计日志及其上级目录不可写入，即使拥有完全访问权限也不例外。请换一个路径。',
  'security.hostOstrelDenied': '该路径属于桌面端或其他账号，当前账号无法访问。',
  'security.readDenied':
    '禁止访问 {path}：其中可能存有凭据，受安全策略保护。请勿尝试用其他方式读取，所需信息可向用户询问。',
  'security.knowledgeBlobWrite': '知识库中保存的附件不能直接修改，请通过 knowledge 工具添加或替换。',
  'security.writeStartupDenied':
    '没有完全访问权限时，不能写入 Shell 启动文件和登录配置。请把要做的修改告诉用户，由用户自行操作。',
  'security.writeGitDenied': '没有完全访问权限时，不能写入 Git 内部文件（.git）。请改为修改工作树中的文件。',
  'security.writeOstrelHomeDisabled': '数据目录的写入已关闭（security.allowOstrelHome），请改为写入工作区。',
  'security.pathNotFound': '路径不存在。可以先列出所在目录，核对名称。',
  'security.writeOutsideWorkspace': '该路径位于工作区（{workspace}）之外，写入前需要用户批准。',
  'security.writeApp':
    '应用以用户的权限运行，编写前需要用户批准。请使用 write_file 或 edit_file 编写，它们在一次对话中只询问一次。',
  'security.writeInstructions':
    '指令文件和技能会出现在以后的每次对话中，写入前需要用户批准。请使用 write_file、edit_file 或 skills 写入，它们会征求用户同意。',
  'security.notDirectory': '该路径不是目录。',

  'builtin.fetchInvalidUrl': '“{url}”不是有效的网址（{message}）。请提供以 http:// 或 https:// 开头的完整网址。',
  'builtin.fetchBadScheme': '只能请求 http 和 https 网址：{url}',
  'builtin.fetchBlockedAddress':
    '未请求 {url}：它指向本机或内网地址（{address}）。如确有需要，用户可将该主机加入 security.fetchAllowHosts。',
  'builtin.fetchResolveFailed': '无法解析主机 {host}（{message}）。请检查拼写和网络连接。',
  'builtin.fetchRedirectRefused': '{url} 返回了重定向，但本次请求不允许重定向。',
  'builtin.fetchTooManyRedirects': '重定向已达 20 次，请求已停止。该网站可能存在循环跳转，或需要登录。',
} satisfies Translation<typeof en>;
