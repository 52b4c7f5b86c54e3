/*
 * Serves a small site from the workspace under a signed address and shows it in a sandboxed frame.
 * The sheet, the script and the picture each leave a trace that can be read back from the frame: a
 * color, a text and a width.
 */
import { expect, test } from 'vitest';
import type { SignedScope } from '../../../src/common/file-api.ts';
import { openPage } from '../../support/browser/page.ts';
import { writeTree } from '../../support/home.ts';
import { startServer } from '../../support/server.ts';

test('a page in a sandboxed preview loads its own sheet, script and picture', async () => {
  const { fetch, origin, workspace } = await startServer();
  writeTree(workspace, {
    'site/index.html': '<link rel="stylesheet" href="a.css"><h1></h1><img src="dot.svg"><script src="a.js"></script>',
    'site/a.css': 'h1 { color: rgb(1, 2, 3) }',
    'site/a.js': "document.querySelector('h1').textContent = origin",
    'site/dot.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>',
  });
  const { sign, scope } = (await (await fetch('/api/files?op=sign&path=site')).json()) as SignedScope;
  const page = await openPage({ expectedErrors: [/favicon/] });
  // The frame's address has no host, so the page must first be on the server's own origin.
  await page.goto(`${origin}/healthz`);
  await page.evaluate(
    (address) => {
      const frame = Object.assign(document.createElement('iframe'), { src: address });
      // Without allow-same-origin the frame gets an opaque origin, which scripts read as the text
      // 'null'.
      frame.setAttribute('sandbox', 'allow-scripts');
      document.body.replaceChildren(frame);
    },
    `/raw/${sign}/${Buffer.from(scope).toString('base64url')}/index.html`,
  );

  const seen = () =>
    page
      .frameLocator('iframe')
      .locator('h1')
      .evaluate((heading) => [heading.textContent, getComputedStyle(heading).color, document.images[0]?.naturalWidth]);
  await expect.poll(seen).toEqual(['null', 'rgb(1, 2, 3)', 7]);
});
