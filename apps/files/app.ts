/*
 * Makes the app module from the files window and its styles, and adds two Markdown helpers with a
 * self-test that covers them.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import type { SelfTestAssert } from '../../web/services/verify/self-test/assert.ts';
import { isMarkdownFile, markdownMenuVisible } from './list/kinds.ts';
import styles from './styles/index.css?inline';
import FilesWindow from './window/FilesWindow.vue';

export default {
  ...appModule(FilesWindow, styles),
  isMarkdownFile,
  markdownMenuVisible,
  selfTest({ assert }: { assert: SelfTestAssert }) {
    return assert.case('markdown-menu', () => {
      assert.ok(isMarkdownFile('a.md') && isMarkdownFile('A.MARKDOWN'));
      // The menu shows for the file `a.md` with 1, but not for a directory named `notes.md`, nor
      // with 2.
      assert.equal(markdownMenuVisible({ name: 'a.md', dir: false }, 1), true);
      assert.equal(markdownMenuVisible({ name: 'notes.md', dir: true }, 1), false);
      assert.equal(markdownMenuVisible({ name: 'a.md', dir: false }, 2), false);
    });
  },
};
