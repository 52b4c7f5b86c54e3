/*
 * Builds the office pages into one output folder: shared sheets, fonts, assets and head scripts
 * first, then a bundled module and an `index.html` for each app. The folder of an app gives the id
 * that runs through everything: the key of the page record, the name of the bundler's entry and
 * the output folder. Steps hand over through the disk, since the page template reads the finished
 * sheets back to put a hash of each in its link. The shared steps must therefore end before the
 * pages are written.
 */
import { createHash } from 'node:crypto';
import { cpSync, existsSync, globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { marked } from 'marked';
import { build as bundle } from 'rolldown';
import { build } from 'vite';
import { noticesText } from './notices.ts';
import { buildSheets } from './styles.ts';
import { ROOT, WEB_OUT } from './tree.ts';

const OFFICE = join(ROOT, 'web/office');
const SUITE = join(OFFICE, 'suite');
export const OFFICE_OUT = join(WEB_OUT, 'lib/ostrel-office/office');

/** The suite's own typefaces, which stand in for those that documents name most. */
const FONTS: Record<string, string> = {
  Carlito: '@fontsource/carlito/400.css 400-italic.css 700.css 700-italic.css',
  Caladea: '@fontsource/caladea/400.css 400-italic.css 700.css 700-italic.css',
  Gelasio: '@fontsource-variable/gelasio/wght.css wght-italic.css',
};

/**
 * Paths under the output folder, without `.css`. Each must exist there by the time `pageOf` reads
 * it, or the build throws. Pages link them in this order, so at equal weight a later sheet wins.
 */
const SHEETS = ['fonts/fonts', 'common/looks', 'common/ui', 'common/scout/scout'];

/** Scripts load from the page's own origin, and nothing that a document brings can make a request. */
const POLICY = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "font-src 'self' data:",
  "media-src 'self' blob:",
  "connect-src 'self' data: blob:",
  "worker-src 'self'",
  "manifest-src 'self'",
  "frame-src 'none'",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join('; ');

/**
 * What `pageOf` and the bundler need of one app; its id is the key in the record, not a field.
 */
export interface OfficeApp {
  name: string;
  label: string;
  /** The module that the page runs. */
  entry: string;
  /** The containers that the app fills. */
  body: string;
}

/** An app's folder holds its page's module and body; `page.json` names it. */
function apps(): Record<string, OfficeApp> {
  // Only folders directly under `web/office` count. The `..` drops the file name, so
  // `x/page.entry.ts` gives the folder `web/office/x` and the id `x`.
  const found = globSync('*/page.entry.ts', { cwd: OFFICE }).map((entry) => {
    const folder = join(OFFICE, entry, '..');
    const { name, label } = JSON.parse(readFileSync(join(folder, 'page.json'), 'utf8')) as Record<string, string>;
    const body = readFileSync(join(folder, 'page.html'), 'utf8');
    return [basename(folder), { name: name ?? '', label: label ?? '', entry: join(OFFICE, entry), body }] as const;
  });
  return Object.fromEntries(found);
}

/** The pages of the office apps, with what they share. */
export async function buildOffice(pages = apps(), out = OFFICE_OUT): Promise<void> {
  buildSheets(join(SUITE, 'styles'), join(out, 'common'));
  buildFonts(join(out, 'fonts'));
  // Copies over what is already there, so an asset at the same path as a built sheet or font
  // replaces it.
  copyShared(out);
  await Promise.all([headScript('look', out), headScript('lang', out)]);
  // Without pages only the shared files are written.
  if (Object.keys(pages).length > 0) await buildPages(pages, out);
}

/** These two run before the first paint, so they are small classic scripts. */
async function headScript(name: 'look' | 'lang', out: string): Promise<void> {
  // The names carry no hash because the page template links both scripts by a fixed address.
  await bundle({
    input: join(SUITE, `page/${name}.entry.ts`),
    output: { file: join(out, `common/${name}.js`), format: 'iife', minify: true },
  });
}

async function buildPages(pages: Record<string, OfficeApp>, out: string): Promise<void> {
  // `emptyOutDir` stays off, or Vite would delete the sheets, fonts and scripts that the earlier
  // steps put in the same folder.
  const result = await build({
    configFile: false,
    root: ROOT,
    base: './',
    logLevel: 'warn',
    publicDir: false,
    build: {
      outDir: out,
      emptyOutDir: false,
      modulePreload: false,
      reportCompressedSize: false,
      chunkSizeWarningLimit: 1500,
      rolldownOptions: {
        checks: { bundlerTimings: false },
        input: Object.fromEntries(Object.entries(pages).map(([id, { entry }]) => [id, entry])),
        output: {
          hashCharacters: 'hex',
          entryFileNames: '[name]/app.[hash:8].js',
          chunkFileNames: 'common/chunks/[name].[hash:8].js',
          assetFileNames: 'common/assets/[name].[hash:8][extname]',
        },
      },
    },
  });
  // Vite may return one result or an array of them; only the first is used.
  const { output } = Array.isArray(result) ? (result[0] ?? { output: [] }) : (result as { output: BuiltFile[] });
  for (const [id, app] of Object.entries(pages)) {
    // The entry's file name is like `x/app.1a2b3c4d.js`. The page lies in that same folder, so the
    // base name is enough as its address.
    const script = output.find((file) => 'isEntry' in file && file.isEntry && file.name === id)?.fileName ?? '';
    writeFileSync(join(out, id, 'index.html'), pageOf(id, app, basename(script), out));
  }
}

interface BuiltFile {
  fileName: string;
  name?: string;
  isEntry?: boolean;
}

function pageOf(id: string, { name, label, body }: OfficeApp, script: string, out: string): string {
  const sheets = SHEETS.map((sheet) => {
    // Eight hex digits of the content's hash, as in `../common/ui.css?v=1a2b3c4d`, so the address
    // changes when the sheet does and browsers fetch it anew.
    const version = createHash('sha256')
      .update(readFileSync(join(out, `${sheet}.css`)))
      .digest('hex')
      .slice(0, 8);
    return `<link rel="stylesheet" href="../${sheet}.css?v=${version}">`;
  });
  // An app's own sheet is optional. It is inlined after the shared links, so its rules win at
  // equal weight.
  const own = existsSync(join(OFFICE, id, 'page.css')) ? readFileSync(join(OFFICE, id, 'page.css'), 'utf8') : '';
  return `<!doctype html>
<html lang="en" data-app="${id}" data-app-name="${name}">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${POLICY}">
<script src="../common/look.js"></script>
<script src="../common/lang.js"></script>
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${name}</title>
<meta name="theme-color" content="#2a64c8">
<link rel="manifest" href="../manifest.webmanifest">
<link rel="icon" href="../icons/icon.svg">
${sheets.join('\n')}
<style>
${own}</style>
</head>
<body>
<div id="app" class="app" aria-label="${label}">
${body.trim()}
</div>
<script type="module" src="${script}"></script>
</body>
</html>
`;
}

/** One sheet for all faces, under the names that documents use. Browsers load only the scripts that a text needs. */
function buildFonts(out: string): void {
  mkdirSync(out, { recursive: true });
  const rules = Object.entries(FONTS).map(([family, sheets]) => {
    const [first = '', ...others] = sheets.split(' ');
    const folder = join(ROOT, 'node_modules', first, '..');
    // The order matters: the woff alternatives go before the last step, which copies every file
    // still named in a rule.
    return [basename(first), ...others]
      .map((sheet) => readFileSync(join(folder, sheet), 'utf8'))
      .join('')
      .replaceAll(/\/\*.*?\*\//g, '')
      .replaceAll(/, url\([^)]*\.woff\) format\('woff'\)/g, '')
      .replaceAll(/font-family: '[^']*'/g, `font-family: '${family}'`)
      .replaceAll(/url\(\.\/files\/([^)]*)\)/g, (_, file: string) => {
        // The replacement also copies the font. It lands beside `fonts.css`, so
        // `url(./files/a.woff2)` becomes `url(a.woff2)`.
        cpSync(join(folder, 'files', file), join(out, file));
        return `url(${file})`;
      });
  });
  writeFileSync(join(out, 'fonts.css'), rules.join('').replaceAll(/\n{2,}/g, '\n'));
}

function copyShared(out: string): void {
  cpSync(join(SUITE, 'assets'), out, { recursive: true });
  const title = 'Open source licenses';
  // The licence page needs nothing but its inline style, so all other loading is refused.
  const policy = "default-src 'none'; style-src 'unsafe-inline'";
  writeFileSync(
    join(out, 'oss-licenses.html'),
    `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${policy}">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>
<style>
:root { color-scheme: light dark; }
body { max-width: 860px; margin: 0 auto; padding: 32px 20px; font: 14px/1.55 system-ui, sans-serif; }
pre { overflow: auto; padding: 12px; border: 1px solid color-mix(in srgb, currentColor 18%, transparent); border-radius: 8px; font-size: 12px; }
</style>
${marked.parse(noticesText(), { async: false })}
</html>
`,
  );
}
