/*
 * Supplies the Chinese errors for file operations in the web interface, such as moving, uploading
 * or opening, along with messages about app permissions and the title suffixes for apps.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/server-http.ts';

/**
 * {mb} is followed by the unit in the text, so it takes megabytes: 50 gives "50 MB", whereas a
 * byte count would read as a huge limit. The title suffixes bring their own full-width brackets
 * and go straight after a title without a space.
 */
export default {
  'web.filePathInvalid': '该路径不可用。',
  'web.fileOutsideWorkspace': '该路径不在工作区内，或受到保护。',
  'web.fileSymlinkDenied': '该链接指向 {target}，不允许读取。',
  'web.fileIsDirectory': '已存在同名文件夹，无法写入文件。',
  'web.fileRootProtected': '不能移动、复制、替换或删除工作区和数据目录本身。',
  'web.fileHoldsProtected': '该文件夹含有密钥等受保护的文件，不能在这里移动、替换或删除。',
  'web.fileSubtree': '不能把项目放进它自身，也不能用它替换其所在的文件夹。',
  'web.fileExists': '已存在同名项目。',
  'web.fileDiskFull': '磁盘空间不足。',
  'web.fileNameTooLong': '名称太长。',
  'web.fileNotPermitted': '系统不允许此操作。',
  'web.fileChanged': '该文件在读取后已被更改。',
  'web.fileTooLarge': '上传内容超过了 {mb} MB 的上限。',
  'web.pictureTooMuch': '这张图片的图形重复过多，绘制会使桌面失去响应。',
  'web.fileOpenRemote': '服务运行在另一台电脑上，无法在那里打开文件，请改为下载。',
  'web.fileOpenFailed': '系统无法打开该文件。',
  'web.fileRevealFailed': '系统无法在文件管理器中显示该文件。',
  'knowledge.kbReadonly': '知识库“{kb}”是只读的。',
  'web.diskFullBody': '无法保存 {path}，请检查磁盘剩余空间和文件夹权限。',

  'app.titleSuffixLocal': '（本地）',
  'app.titleSuffixMivo': '（Mivo）',
  'web.toolNotAllowed': '应用无权使用工具“{name}”。',
  'web.appPermShellOnly': '应用不能代答授权请求，只能由你本人确认。',
} satisfies Translation<typeof en>;
