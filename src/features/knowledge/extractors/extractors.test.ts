/*
 * Runs the extractors on small files in temporary folders, with outside programs, models, MCP
 * tools and web servers mostly replaced by stubs. `context` builds what an extractor works with,
 * and `extract` finds the built-in extractor that matches a file name and runs it. A stubbed
 * converter gets the argument list, writes its result into the output folder named there and
 * returns a `CommandResult`. The tests then compare the text, tool and hint of the extraction.
 * Pages, declared programs and MCP tools go through `EXTRACTOR_FACTORIES` directly, and one page
 * test needs the real pandoc.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { serve } from '../../../../test/support/loopback.ts';
import { needs } from '../../../../test/support/needs.ts';
import { scriptedModel } from '../../../../test/support/model.ts';
import type { KnowledgeConfig } from '../../../common/config.ts';
import { withDefaults } from '../../../platform/foundation/config/defaults.ts';
import { tEnglish } from '../../../platform/foundation/i18n/i18n.ts';
import { NullLogger } from '../../../platform/foundation/log/logger.ts';
import { writeZip } from '../../../platform/foundation/zip/write-zip.ts';
import { createLLM } from '../../../platform/llm/client.ts';
import { createSecurity } from '../../../platform/security/policy.ts';
import type { ExtractInput } from '../contracts.ts';
import { builtinExtractors, EXTRACTOR_FACTORIES } from './factories.ts';
import { extOf, modalityOf } from './file-types.ts';
import { type CommandResult, type CommandRunner, runCommand } from './run-command.ts';
import type { SourceContext } from './source-context.ts';

/**
 * The `missing` flag sets a program that is not installed apart from one that ran and failed.
 */
const MISSING: CommandResult = { ok: false, stdout: '', error: 'ENOENT', missing: true };
const printed = (stdout: string): CommandResult => ({ ok: true, stdout, error: '' });

/**
 * Unless a test says otherwise, no program is found and no model is there, so results do not
 * depend on what the machine has installed. `more` is spread last and can therefore replace
 * `security` or `runCommand` as well as add `llm` or `getMcp`.
 */
function context(ingest: Partial<KnowledgeConfig['ingest']> = {}, more: Partial<SourceContext> = {}): SourceContext {
  // The test pages are served from this machine, so its address has to be among the allowed hosts.
  const security = createSecurity({ security: { fetchAllowHosts: ['127.0.0.1'] } });
  security.setAccess('full');
  return {
    config: withDefaults({ knowledge: { ingest } }),
    t: tEnglish,
    security,
    runCommand: async () => MISSING,
    ...more,
  };
}

const fileWith = (name: string, content: string) => join(writeTree(tempDir(), { [name]: content }), name);

/**
 * Takes the first extractor that matches, so the order of the built-in ones decides. `input` adds
 * fields such as `ocr` or an existing `body` to the path.
 */
function extract(name: string, content: string, ctx = context(), input: ExtractInput = {}) {
  const criteria = { ext: extOf(name), mime: '', modality: modalityOf(name) || 'document' };
  const extractor = builtinExtractors(ctx).find((one) => one.match(criteria));
  return extractor?.extract({ path: fileWith(name, content), ...input });
}

// The upper-case names show that case does not matter: MAKEFILE has the extension `makefile`,
// which also labels the code fence. webm counts as audio. The xlsx holds the word `body` and is no
// zip, so its own reader finds nothing and the hint lists the converters that were tried next.
test.each([
  ['notes.MD', { text: 'body', title: 'notes', modality: 'text', tool: 'text' }],
  ['MAKEFILE', { text: '```makefile\nbody\n```', modality: 'code' }],
  ['page.html', { text: 'body', modality: 'document', tool: 'html' }],
  ['a.png', { text: '', stored: true, modality: 'image', hint: tEnglish('knowledge.noLlm') }],
  ['a.webm', { text: '', stored: true, modality: 'audio', hint: tEnglish('knowledge.noAsrModel') }],
  ['a.mp4', { text: '', stored: true, modality: 'video' }],
  [
    'a.xlsx',
    { stored: true, tool: 'ooxml', hint: expect.stringContaining('libreoffice (missing), soffice (missing)') },
  ],
])('%s is read without any model or program', async (name, result) => {
  expect(await extract(name, 'body')).toMatchObject(result);
});

test('the size limit and the ban on outside programs hold', async () => {
  // `four` has 4 bytes, one more than the limit of 3.
  await expect(extract('a.txt', 'four', context({ maxFileBytes: 3 }))).rejects.toThrow('a.txt is larger than');
  // Recognition by tesseract is asked for here, yet the ban on outside programs wins.
  const banned = context({ externalTools: false, pdfOcr: 'tesseract' });
  expect(await extract('a.pdf', '', banned)).toMatchObject({ hint: tEnglish('knowledge.externalToolsOff') });
});

test('a converter that writes a file is read from its folder, after those that failed', async () => {
  // The stub picks its values by position: the program is argument 0, the format argument 3 and
  // the output folder argument 5. A change in the order of the converter's arguments breaks these
  // stubs.
  const runCommand: CommandRunner = async ([program, , , format = '', , out = '']) => {
    // The upper-case extension checks that the result is found whatever its case. The file's
    // content must win over the `chatter` on standard output.
    if (program === 'soffice' && /^csv:.*,76$/.test(format)) writeTree(out, { 'a.CSV': ' 1,2\n' });
    return program === 'soffice' ? printed('chatter') : MISSING;
  };
  expect(await extract('a.xls', '', context({}, { runCommand }))).toMatchObject({ text: '1,2', tool: 'soffice' });
});

test('data that a converter took for a text is kept without one', async () => {
  // Three of these five characters count as strange, so 300 of 500 do, far above the twentieth
  // (25) that `isGarbled` lets pass.
  const data = '\x01\ufffd\x7f=a'.repeat(100);
  const runCommand: CommandRunner = async ([, , , , , out = '']) => {
    writeTree(out, { 'a.txt': data });
    return printed('');
  };
  const extraction = await extract('a.pages', data, context({}, { runCommand }));
  expect(extraction).toMatchObject({ text: '', stored: true });
});

test.each(['a.ppt', 'a.odp'])('the slides of %s are read from a conversion to pptx', async (name) => {
  // The smallest presentation that can be read: the slide list names `rId2`, and the relationships
  // lead from there to the slide's file.
  const slides = writeZip([
    { path: 'ppt/presentation.xml', data: '<p:sldId id="256" r:id="rId2"/>' },
    { path: 'ppt/_rels/presentation.xml.rels', data: '<Relationship Id="rId2" Target="slides/slide1.xml"/>' },
    { path: 'ppt/slides/slide1.xml', data: '<a:p><a:r><a:t>Big idea</a:t></a:r></a:p>' },
  ]);
  // Success is reported for other formats too, but a file appears only for pptx, so the slides can
  // come from no other conversion.
  const runCommand: CommandRunner = async ([, , , format, , out = '']) => {
    if (format === 'pptx') writeTree(out, { 'a.pptx': slides });
    return printed('chatter');
  };
  expect(await extract(name, '', context({}, { runCommand }))).toMatchObject({ text: '# 1\nBig idea' });
});

test('a model describes pictures and transcribes recordings; its failure only costs the text', async () => {
  // A string is the model's answer, while an object makes the request fail with that status and
  // text. The real client runs in between.
  const seeing = async (aside: string | { status: number; text: string }) => {
    const { config } = await scriptedModel([], { aside });
    return context({}, { llm: createLLM(withDefaults(config), new NullLogger()) });
  };
  expect(await extract('cat.png', 'x', await seeing(' A cat. '))).toMatchObject({
    text: '![cat.png](assets/cat.png)\n\nA cat.',
  });
  // The refusal does not reject: the picture is kept and the error's text becomes the hint.
  const refused = await extract('cat.png', 'x', await seeing({ status: 400, text: 'no pictures' }));
  expect(refused).toMatchObject({ text: '', stored: true, hint: expect.stringContaining('no pictures') });

  // 65.9 seconds are cut to 65 and read 01:05. 6000 seconds read 100:00, since minutes are not
  // carried over into hours.
  const transcribe = async () => ({
    text: 'Hi all',
    segments: [
      { start: 65.9, text: ' Hi' },
      { start: 6000, text: 'all' },
    ],
  });
  // `asrModel` has to be set, because without it the extractor stops before it looks at `llm`.
  const heard = await extract('talk.mp3', 'x', context({ asrModel: 'p/asr' }, { llm: { transcribe } }));
  expect(heard?.text).toBe('> Transcript of talk.mp3\n\nHi all\n\n- [01:05] Hi\n- [100:00] all');
});

test('recognition reports cut and failed pages, names what is missing, and never replaces text', async () => {
  // Stands in for the PDF programs: pdfinfo reports 120 pages, other programs print nothing, and
  // the callback decides by image path what tesseract reads.
  const scanner = (tesseract: (image: string) => CommandResult) => {
    const runCommand: CommandRunner = async ([program, ...args]) => {
      // The last argument of pdftoppm is the prefix of its images. It is a full path, hence the
      // tree is written from the root.
      if (program === 'pdftoppm') writeTree('/', { [`${args.at(-1)}-1.png`]: '' });
      return program === 'tesseract' ? tesseract(args[0] ?? '') : printed(program === 'pdfinfo' ? 'Pages:  120' : '');
    };
    return context({ pdfOcrMaxPages: 2, pdfOcrLang: 'eng; rm' }, { runCommand });
  };
  const failed = (error: string) => ({ ok: false, stdout: '', error });
  // Page 1 crashes and page 2 is read, which must give the text of page 2 and list page 1 as
  // failed.
  const partly = scanner((image) => (image.endsWith('p2-1.png') ? printed('Words') : failed('crash')));

  expect(await extract('a.pdf', '', partly, { ocr: true })).toMatchObject({
    text: '## Page 2\n\nWords',
    truncated: true,
    failedPages: [1],
    hint: expect.stringMatching(/first 2 of 120.*\n1 page/),
  });
  // With a body already there, the hint speaks of pdftotext.
  expect((await extract('a.pdf', '', partly, { ocr: true, body: 'Typed' }))?.hint).toContain('pdftotext (empty)');
  // The setting `eng; rm` must not reach the hint, which names `chi_sim+eng` instead.
  const noLanguage = scanner(() => failed('Failed loading language'));
  expect((await extract('a.pdf', '', noLanguage, { ocr: true }))?.hint).toContain('data for chi_sim+eng');
  const absent = await extract(
    'a.pdf',
    '',
    scanner(() => MISSING),
    { ocr: true },
  );
  expect(absent).toMatchObject({ stored: true, failedPages: [1, 2], hint: expect.stringContaining('needs tesseract') });
});

test('a page is fetched within bounds, in its own character set, and only when it is text', async () => {
  const { url } = await serve((req, res) => {
    if (req.url === '/gone') return res.writeHead(404).end();
    if (req.url === '/untyped') return res.end('<!doctype html><title>U</title><p>plain');
    if (req.url === '/file') return res.writeHead(200, { 'content-type': 'application/pdf' }).end('%PDF');
    // This response is never ended, so the fetch has to stop as soon as more than 99 bytes have
    // come in, without waiting for the rest.
    if (req.url === '/endless') return res.write('x'.repeat(999));
    // The four bytes are 中文 in GBK; read as UTF-8 they would not give the expected text. The page
    // has 23 bytes and stays below the limit of 99.
    const page = Buffer.concat([Buffer.from('<title>T</title><p>'), Buffer.from('d6d0cec4', 'hex')]);
    return res.writeHead(200, { 'content-type': 'text/html; charset=gbk' }).end(page);
  });
  const get = (address: string, more = {}) =>
    EXTRACTOR_FACTORIES.url({}, context({ maxFileBytes: 99 }, more)).extract({ url: address });

  expect(await get(url)).toMatchObject({ text: `> Source: ${url}\n\n中文`, title: 'T', tool: 'html' });
  // Pandoc's output becomes the text, while the title still comes from the HTML.
  expect(await get(url, { runCommand: async () => printed('**md**') })).toMatchObject({ tool: 'pandoc', title: 'T' });
  expect((await get(`${url}/untyped`)).title).toBe('U');
  await expect(get(`${url}/gone`)).rejects.toThrow('HTTP 404');
  await expect(get(`${url}/file`)).rejects.toThrow('not a text page');
  await expect(get(`${url}/endless`)).rejects.toThrow('larger than');
  await expect(get('ftp://host/x')).rejects.toThrow('Not an http');
  await expect(get(url, { security: null })).rejects.toThrow('Could not fetch');
});

test('a page that is kept has nothing else fetched', async (run) => {
  needs(run, 'pandoc');
  const asked: string[] = [];
  const { url } = await serve((req, res) => {
    asked.push(req.url ?? '');
    // `replace` with a string changes the first `/i` only, which makes the frame's address
    // absolute and leaves the closing tag alone.
    res
      .writeHead(200, { 'content-type': 'text/html' })
      .end('<p>Tea</p><iframe src="/inside"></iframe>'.replace('/i', `${url}/i`));
  });
  const page = await EXTRACTOR_FACTORIES.url({}, context({}, { runCommand })).extract({ url: `${url}/page` });
  expect(page).toMatchObject({ tool: 'pandoc', text: expect.stringContaining('Tea') });
  // A request for `/inside` would show that the conversion had loaded the frame.
  expect(asked).toEqual(['/page']);
});

test('declared programs and MCP tools give text, and their errors never do', async () => {
  // `$&` stands for the match in a replacement string of `String.replace`. Filling in `{path}`
  // that way would garble this name, so the path must come back unchanged.
  const path = fileWith('$&.pdf', '');
  const script = 'console.log(JSON.stringify({ text: process.argv[1], title: "T" }))';
  // `.PDF` has to match `pdf`, so neither the dot nor the case counts. With `-e`, the path is
  // `process.argv[1]`.
  const spec = { match: { ext: ['.PDF'] }, argv: [process.execPath, '-e', script, '{path}'], output: 'json' };
  const program = EXTRACTOR_FACTORIES.command(spec, context());
  expect([program.match({ ext: 'pdf' }), program.match({ ext: 'md' })]).toEqual([true, false]);
  expect(await program.extract({ path })).toMatchObject({ text: path, title: 'T' });
  const absent = EXTRACTOR_FACTORIES.command({ argv: ['nope'] }, context());
  await expect(absent.extract({ path })).rejects.toThrow('extractor.command nope: not found');

  // The tool sends its arguments back inside JSON, so `$.a[0].path` finds the path again. With
  // `isError` the same content must be thrown and not become a text.
  const viaTool = (isError: boolean) => {
    const callTool = async (_server: string, _tool: string, args: object) => ({
      content: JSON.stringify({ a: [args] }),
      isError,
    });
    const ctx = context({}, { getMcp: () => ({ callTool }) });
    return EXTRACTOR_FACTORIES.mcp({ server: 's', tool: 't', map: { text: '$.a[0].path' } }, ctx).extract({ path });
  };
  expect(await viaTool(false)).toMatchObject({ text: path, title: '$&' });
  await expect(viaTool(true)).rejects.toThrow('{"a":');
});
