// A folder of real files of every kind that knowledge bases read, each with words of its own to find it by.
import { execFileSync } from 'node:child_process';
import { copyFileSync, writeFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { utils, write } from '@e965/xlsx';
import { tempDir } from './home.ts';
import { convertOffice } from './libreoffice.ts';

/**
 * Says what one written file holds, so that a test can look for it. `name` is the title with its
 * extension, `date` is ISO text and `number` is bare digits without separators; the file itself
 * may show either in another form.
 */
export interface KnownFile {
  name: string;
  title: string;
  /** Words from its middle. */
  phrase: string;
  date: string;
  number: string;
}

type Words = Omit<KnownFile, 'name'>;

/**
 * The characters all lie in the Basic Multilingual Plane, so `charAt` takes a whole one and never
 * half a surrogate pair.
 */
const CHINESE = '江河湖海山川草木风云雨雪松竹梅兰琴棋书画金银铜铁春夏秋冬东南西北日月星辰';
/**
 * The word count must stay at 15, because `wordsFor` takes its indexes modulo 15.
 */
const ENGLISH = 'amber birch cedar delta ember fjord grove heron inlet juniper kelp larch maple nettle otter'.split(
  ' ',
);

/** Days above 12, so that no two dates have the same figures. */
function wordsFor(kind: string, index: number, isChinese: boolean): Words {
  // Fifteen days to a month, then the next month: index 0 gives 2026-01-13 and index 17 gives
  // 2026-02-15. An index of 180 or more would run past December.
  const date = `2026-${String(1 + Math.floor(index / 15)).padStart(2, '0')}-${13 + (index % 15)}`;
  // A different sum for each index: 418273 for 0, 434111 for 2. The 50 files of one run all stay
  // at six digits.
  const number = String(418_273 + 7919 * index);
  // The two may be equal, as for index 2, which gives "cedar cedar". The pairs also recur after 15
  // files, so it is the kind in the phrase that keeps phrases apart.
  const [a, b] = [index % 15, (index * 7 + 3) % 15];
  if (!isChinese)
    return { title: `Ledger of ${kind}`, phrase: `${ENGLISH[a]} ${ENGLISH[b]} ${kind}mark`, date, number };
  // Wraps around the 36 characters. Index 25 takes positions 25, 0 and 8, which gives 夏江风.
  const pick = (at: number) => CHINESE.charAt(at % CHINESE.length);
  return {
    title: `${kind}台账`,
    phrase: `${pick(index)}${pick(index + 11)}${pick(index * 3 + 5)}${kind}标记`,
    date,
    number,
  };
}

/**
 * The phrase stands in the second of three paragraphs, so finding it takes more than the start of
 * the text. The é in the English version is the one character whose bytes differ between Latin-1
 * and UTF-8.
 */
const paragraphs = ({ title, phrase, date, number }: Words, isChinese: boolean): string[] =>
  isChinese
    ? ['本文件用于记录。', `其中写道：${phrase}。日期 ${date}，金额 ${number} 元。`, `以上是关于${title}的说明。`]
    : [
        'This file keeps records.',
        `It says: ${phrase}. On ${date} the sum was ${number}.`,
        'Nothing else is of note; café closed.',
      ];

/**
 * `charset` is only what the page declares. The caller has to encode the text to match.
 */
const page = (words: Words, isChinese: boolean, charset: string) =>
  `<html><head>${charset && `<meta charset="${charset}">`}<title>${words.title}</title></head><body><h1>${words.title}</h1>${paragraphs(
    words,
    isChinese,
  )
    .map((text) => `<p>${text}</p>`)
    .join('')}</body></html>`;

/** Drawings are the only documents that LibreOffice makes slides of. */
const slides = (words: Words, isChinese: boolean) => `<?xml version="1.0" encoding="UTF-8"?>
<office:document xmlns:office="urn:oasis:names:tc:opendocument:xmlns:office:1.0" xmlns:draw="urn:oasis:names:tc:opendocument:xmlns:drawing:1.0"
 xmlns:text="urn:oasis:names:tc:opendocument:xmlns:text:1.0" xmlns:svg="urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0"
 office:version="1.3" office:mimetype="application/vnd.oasis.opendocument.presentation"><office:body><office:presentation>
 <draw:page draw:name="1"><draw:frame svg:x="1cm" svg:y="1cm" svg:width="20cm" svg:height="10cm"><draw:text-box>${[
   words.title,
   ...paragraphs(words, isChinese),
 ]
   .map((text) => `<text:p>${text}</text:p>`)
   .join('')}</draw:text-box></draw:frame></draw:page></office:presentation></office:body></office:document>`;

function workbook({ title, phrase, date, number }: Words, bookType: 'xlsx' | 'biff8' | 'ods'): Buffer {
  // Without a zone the time is read as local midnight. The date alone would be read as UTC
  // midnight, which is the day before in zones west of it. The cell shows 2026-01-13 as 13/1/2026,
  // unlike the `date` in `KnownFile`.
  const day = { t: 'd', v: new Date(`${date}T00:00:00`), z: 'd/m/yyyy' };
  const rows = [[title], ['x', 'y'], [phrase, day, { t: 'n', v: Number(number) }]];
  return write(utils.book_new(utils.aoa_to_sheet(rows, { UTC: false })), { type: 'buffer', bookType });
}

/**
 * Node can decode this encoding but not write it, hence `iconv`. Without an `encoding` option the
 * result is a Buffer, and a failing command throws.
 */
const inGb18030 = (text: string) => execFileSync('iconv', ['-f', 'utf-8', '-t', 'gb18030'], { input: text });

/** Written into `dir`. */
export async function writeKnownFiles(dir: string): Promise<KnownFile[]> {
  const known: KnownFile[] = [];
  const drafts: Record<'html' | 'fodp', { path: string; name: string }[]> = { html: [], fodp: [] };
  const scratch = tempDir();
  // Runs on through both languages, 0 to 24 for English and 25 to 49 for Chinese, so that dates
  // and sums differ across all the files.
  let index = 0;

  for (const isChinese of [false, true]) {
    // Takes the next index, and lists the file even when `make` gives undefined. Such a file is
    // not written here, so something later must create it under the returned name.
    const put = (ext: string, kind: string, make: (words: Words) => Buffer | string | undefined) => {
      const words = wordsFor(kind, index++, isChinese);
      const name = `${words.title}.${ext}`;
      const bytes = make(words);
      if (bytes !== undefined) writeFileSync(join(dir, name), bytes);
      known.push({ name, ...words });
      return { name, words };
    };
    const plain = (words: Words) => paragraphs(words, isChinese).join('\n\n');
    // Bytes that are not UTF-8 once the text goes beyond ASCII: é becomes the single byte E9.
    const foreign = (text: string) => (isChinese ? inGb18030(text) : Buffer.from(text, 'latin1'));

    put('md', 'markdown', (words) => `# ${words.title}\n\n${plain(words)}`);
    put('txt', 'plain', plain);
    put('txt', 'foreign', (words) => foreign(plain(words)));
    // The byte order mark is encoded with the text and comes out as FF FE, which tells a reader
    // the encoding.
    put('txt', 'wide', (words) => Buffer.from(`\ufeff${plain(words)}`, 'utf16le'));
    put('csv', 'commas', ({ phrase, date, number }) => foreign(`a,b,c\n${phrase},${date},${number}\n`));
    put('json', 'json', (words) => JSON.stringify(words, null, 2));
    put('yaml', 'yaml', ({ phrase, date, number }) => `phrase: ${phrase}\ndate: ${date}\nsum: ${number}\n`);
    put('log', 'logs', plain);
    put('rst', 'markup', plain);
    put('ini', 'settings', ({ phrase, date, number }) => `[ledger]\nphrase=${phrase}\ndate=${date}\nsum=${number}\n`);
    // Blank lines get a `#` too, so the prose stays a comment and the file remains valid Python.
    put('py', 'python', (words) => `# ${plain(words).replaceAll('\n', '\n# ')}\nprint(1)\n`);
    put('html', 'pages', (words) => page(words, isChinese, 'utf-8'));
    // Declares the older name gb2312 over GB18030 bytes, which are a superset of it.
    put('htm', 'oldpages', (words) => foreign(page(words, isChinese, isChinese ? 'gb2312' : 'iso-8859-1')));
    put('xlsx', 'sheets', (words) => workbook(words, 'xlsx'));
    put('xls', 'oldsheets', (words) => workbook(words, 'biff8'));
    put('ods', 'opensheets', (words) => workbook(words, 'ods'));
    for (const ext of ['docx', 'doc', 'odt', 'rtf', 'pdf', 'epub', 'pptx', 'ppt', 'odp']) {
      // Only reserves the name and words. The file is made from a draft after both languages are
      // through.
      const { name, words } = put(ext, `${ext}s`, () => undefined);
      const draft = ['pptx', 'ppt', 'odp'].includes(ext) ? 'fodp' : 'html';
      // One of the two counts grows with every draft, so the names differ even without their
      // extensions, as `convertOffice` requires: 0-0.html, 1-0.html, later 6-0.fodp, 6-1.fodp.
      const path = join(scratch, `${drafts.html.length}-${drafts.fodp.length}.${draft}`);
      writeFileSync(path, draft === 'fodp' ? slides(words, isChinese) : page(words, isChinese, 'utf-8'));
      drafts[draft].push({ path, name });
    }
  }

  const pandoc = (source: string, target: string) => execFileSync('pandoc', ['-s', source, '-o', target]);
  for (const drafted of Object.values(drafts)) {
    // Grouped by the final extension, so that LibreOffice starts once for a format and not once
    // for a file.
    for (const [ext, files] of Map.groupBy(drafted, ({ name }) => extname(name).slice(1))) {
      if (['docx', 'odt', 'rtf', 'epub'].includes(ext)) {
        for (const { path, name } of files) pandoc(path, join(dir, name));
        continue;
      }
      // What is left is doc and pdf, drafted as HTML, and the slides. Pandoc first turns the HTML
      // into odt next to the draft, 1-0.html into 1-0.odt; the fodp paths do not match and go in
      // as they are.
      const sources = files.map(({ path }) => path.replace(/html$/, 'odt'));
      for (const { path } of files) if (path.endsWith('html')) pandoc(path, path.replace(/html$/, 'odt'));
      const made = await convertOffice(sources, ext);
      // The converted paths come in the order of `sources`, which is that of `files`, so the
      // position pairs each with its proper name.
      for (const [at, { name }] of files.entries()) copyFileSync(made[at] ?? '', join(dir, name));
    }
  }
  return known;
}
