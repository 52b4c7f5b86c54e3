// A base as a package: Markdown files laid out like its tree, and a manifest with all that those files do not carry.
export const MANIFEST = 'manifest.json';
export const PACKAGE_FORMAT = 'ostrel-knowledge';
export const PACKAGE_VERSION = 3;

/** What an import takes from a ZIP file, and so what an export may put into one. */
export const EXPORT_MAX_FILES = 50_000;
export const EXPORT_MAX_BYTES = 2 * 1024 ** 3;

/** For whoever opens the manifest; never read back. */
export const LAYOUT = {
  leaf: '<上级>/<标题>.md',
  parent: '<上级>/<标题>/index.md',
  assets: '<文件去 .md>.assets/<名>',
  board: '<上级>/<标题>/board.canvas',
};

/** The folder that holds the attachments of an entry's file. */
export const assetsFolderOf = (entryFile: string) => `${entryFile.replace(/\.md$/, '')}.assets`;
