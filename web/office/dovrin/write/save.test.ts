/*
 * Saves edited presentations and checks what ends up in the package. Most tests follow one path: a
 * package is opened, readDeck turns it into a deck, a function returns a changed deck, saveDeck
 * yields the files, and those are zipped and opened again to be compared or read. Decks are
 * changed by building new objects, so the deck as opened stays available beside the changed one,
 * and saveDeck receives both. Some results also go through LibreOffice, as a second reader that
 * shares no code with this one.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { convertOffice } from '../../../../test/support/libreoffice.ts';
import { deckFile, withParts } from '../../../../test/support/office-files.ts';
import { sample } from '../../suite/charts/kinds.ts';
import { groupObjects } from '../../suite/drawing/edit/arrange.ts';
import { copiesFor } from '../../suite/drawing/edit/records.ts';
import { insertRow } from '../../suite/drawing/edit/tables.ts';
import type { DrawingObject, Shape } from '../../suite/drawing/model.ts';
import { formats } from '../../suite/package/formats.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { hoistNamespaces } from '../../suite/package/hoist-namespaces.ts';
import { open, type SourcePackage } from '../../suite/package/source-package.ts';
import type { PackageOutput } from '../../suite/package/writer.ts';
import { decode } from '../../suite/package/xml-tree.ts';
import { write } from '../../suite/package/zip.ts';
import { edited } from '../../suite/source/origins.ts';
import { adoptDesign } from '../model/adopted-design.ts';
import { changeSheet, changeSlide } from '../model/changes.ts';
import type { Deck, Slide } from '../model/deck.ts';
import { applyDesign, DESIGNS } from '../model/designs.ts';
import { notesText, withNotesText } from '../model/notes.ts';
import { adopted, copyOfSlide, insertSlides } from '../model/slides.ts';
import { readDeck } from '../read/deck.ts';
import { tableWith } from '../slide/pasted-table.ts';
import { saveDeck } from './deck.ts';
import { newDeckPackage } from './new-deck.ts';

const openFile = async (file: string) => open(new Uint8Array(readFileSync(file)));

/**
 * Reads the package once and hands saveDeck both the deck as read and the result of the change.
 * Both must come from the same readDeck call, so that whatever the change leaves alone is the very
 * same object in each. Tests that need the opened deck before the change call saveDeck themselves.
 */
async function save(pkg: SourcePackage, change: (deck: Deck) => Deck): Promise<PackageOutput> {
  const opened = readDeck(pkg);
  return saveDeck({ pkg, opened, deck: change(opened), format: formats.pptx!, doc: {} });
}

/**
 * Zips the output into bytes, which is the form that open takes. A test that reads its result back
 * through this covers the zip and the package lists as well as the parts.
 */
async function fileOf({ files }: PackageOutput): Promise<Uint8Array> {
  return new Uint8Array(await (await write(files)).arrayBuffer());
}

/**
 * A part may come as a string or as bytes, so both are brought to text before they are compared.
 */
const textOf = (data: string | Uint8Array) => (typeof data === 'string' ? data : decode(data));
/**
 * Matches the content types, the relationship files and everything under docProps. Changes in
 * these are not reported by changedParts.
 */
const isList = (name: string) => /Types|\.rels$|^docProps/.test(name);

/** The parts that differ, but for the package's own lists. */
function changedParts(pkg: SourcePackage, { files }: PackageOutput): string[] {
  const now = new Map(files.map(({ name, data }) => [name, textOf(data)]));
  // The names of both sides are joined, so a part that was dropped is reported too: its new text
  // is undefined and differs from the old. Sorting makes the result independent of the order in
  // which files are written.
  return [...new Set([...pkg.names, ...now.keys()])]
    .filter((name) => !isList(name) && now.get(name) !== pkg.text(name))
    .sort();
}

/** Puts a word into the first run of the slide's first shape with text. */
const withWord = (slide: Slide | undefined, word: string) => (deck: Deck) =>
  changeSheet(deck, slide?.key ?? '', (sheet) => {
    // A text body without paragraphs or runs still matches here, which is why the run is checked
    // separately before it is used.
    const shape = sheet.objects.find((object): object is Shape => object.kind === 'shape' && Boolean(object.text));
    const [first, ...others] = shape?.text?.paragraphs ?? [];
    const [run, ...runs] = first?.runs ?? [];
    if (!shape?.text || !first || !run) throw new Error('The slide has no text');
    // Run, paragraph and shape are each rebuilt through edited, while their siblings are passed on
    // by reference. The byte comparison in the first test relies on this: nothing but the one word
    // may come out different.
    const paragraphs = [edited(first, { runs: [edited(run, { text: word }), ...runs] }), ...others];
    const changed = edited(shape, { text: { ...shape.text, paragraphs } });
    return { ...sheet, objects: sheet.objects.map((object) => (object === shape ? changed : object)) };
  });

test('a deck that was only looked at is saved byte for byte, and one word changes only its paragraph', async () => {
  const made = await deckFile();
  // The same deck as LibreOffice writes it, so the checks run on markup from two producers. If the
  // conversion gave no file, the empty path below makes reading fail instead of skipping the
  // second round.
  const [rewritten] = await convertOffice([made], 'pptx');
  for (const file of [made, rewritten ?? '']) {
    const pkg = await openFile(file);
    // Calling content() has each slide read, and the deck is then returned as it was. Reading
    // alone must not count as a change.
    const looked = await save(pkg, (deck) => {
      for (const slide of deck.slides) slide.content();
      return deck;
    });
    expect(changedParts(pkg, looked)).toEqual([]);

    const opened = readDeck(pkg);
    const [first] = opened.slides;
    const result = await saveDeck({
      pkg,
      opened,
      deck: withWord(first, 'Outcome')(opened),
      format: formats.pptx!,
      doc: {},
    });
    const part = first?.source?.part ?? '';
    expect(changedParts(pkg, result)).toEqual([part]);
    const [before, after] = [pkg.text(part) ?? '', textOf(result.files.find(({ name }) => name === part)?.data ?? '')];
    // The expected text is the old part with one word replaced and its namespaces hoisted, since a
    // part that is written anew comes out in that form. A part that is not touched keeps its text,
    // as checked above.
    expect(after).toBe(hoistNamespaces(before.replace('>Results<', '>Outcome<')));
  }
});

test('slides are added, copied, moved and deleted, and others can open the result', async () => {
  const pkg = await openFile(await deckFile());
  const opened = readDeck(pkg);
  const [first, second] = opened.slides;
  if (!first || !second) throw new Error('The deck has two slides');
  // Spreading the first slide keeps its source, so the copy still refers to the part it was made
  // from; its own key is what lets withWord change it without touching the original.
  const copy: Slide = { ...first, key: 'copy', isCopy: true, notes: () => null };
  // One list covers several cases: the copy is new and stands first, the original moves to second
  // place, and the deck's second slide is gone because it is left out.
  const deck = withWord(copy, 'Copied')({ ...opened, slides: [copy, first] });
  const result = await saveDeck({ pkg, opened, deck, format: formats.pptx!, doc: {} });
  const file = join(tempDir(), 'changed.pptx');
  writeFileSync(file, await fileOf(result));
  const again = await openFile(file);
  expect(again.problems()).toEqual([]);
  expect(again.has(second.source?.part ?? '')).toBe(false);
  const slides = readDeck(again).slides.map((slide) => slide.content().objects);
  const words = slides.map(([title]) => (title?.kind === 'shape' ? title.text?.paragraphs[0]?.runs[0]?.text : ''));
  expect(words).toEqual(['Copied', 'Results']);
  const charts = slides.map((objects) => objects.flatMap((object) => (object.kind === 'chart' ? object.part : [])));
  // Each of the two slides must show a chart part of its own. If the copy pointed at the
  // original's part, the set would hold one name.
  expect(new Set(charts.flat()).size).toBe(2);
  const [pdf] = await convertOffice([file], 'pdf');
  expect(pdf).toBeDefined();
});

const DGM = 'http://schemas.openxmlformats.org/drawingml/2006/diagram';
const DSP = 'http://schemas.microsoft.com/office/drawing/2008/diagram';

/** A deck whose first slide has a diagram as well. */
async function diagramFile(): Promise<Uint8Array> {
  const link = (id: string, type: string, target: string) =>
    `<Relationship Id="${id}" Type="${type}" Target="../diagrams/${target}.xml"/>`;
  // Builds the chain a diagram needs: the frame names rId90, which leads to the data part, and the
  // data part names rId91, which is again a relationship of the slide and leads to the drawing.
  // The drawing has a single shape, which a later test counts. The inserted frame uses the
  // prefixes a, r and p as the slide declares them.
  return withParts(await deckFile(), {
    'ppt/slides/slide1.xml': (xml) =>
      xml.replace(
        '</p:spTree>',
        `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="90" name="Steps"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr><p:xfrm/><a:graphic><a:graphicData uri="${DGM}"><dgm:relIds xmlns:dgm="${DGM}" r:dm="rId90"/></a:graphicData></a:graphic></p:graphicFrame></p:spTree>`,
      ),
    'ppt/slides/_rels/slide1.xml.rels': (xml) =>
      xml.replace(
        '</Relationships>',
        `${link('rId90', `${NS.rel}/diagramData`, 'data1')}${link('rId91', 'http://schemas.microsoft.com/office/2007/relationships/diagramDrawing', 'drawing1')}</Relationships>`,
      ),
    'ppt/diagrams/data1.xml': () =>
      `<dgm:dataModel xmlns:dgm="${DGM}"><dsp:dataModelExt xmlns:dsp="${DSP}" relId="rId91"/></dgm:dataModel>`,
    'ppt/diagrams/drawing1.xml': () =>
      `<dsp:drawing xmlns:dsp="${DSP}"><dsp:spTree><dsp:sp><dsp:nvSpPr><dsp:cNvPr id="2" name="Step"/></dsp:nvSpPr><dsp:spPr/></dsp:sp></dsp:spTree></dsp:drawing>`,
  });
}

test('charts and diagrams share nothing with their copies, on any slide', async () => {
  const pkg = await open(await diagramFile());
  // A diagram is read as an object of kind "kept", so these two kinds cover everything here that
  // owns further parts.
  const isWhole = ({ kind }: DrawingObject) => kind === 'chart' || kind === 'kept';
  const result = await save(pkg, (deck) => {
    const [first] = deck.slides;
    const objects = first?.content().objects.filter(isWhole) ?? [];
    const longer = insertSlides(deck, first ? [copyOfSlide(first)] : [], 1);
    // The objects were taken from the first slide before its copy went in, and are now pasted into
    // each of the three slides, the two that already show them included.
    return longer.slides.reduce(
      (now, { key }) =>
        changeSheet(now, key, (sheet) => ({
          ...sheet,
          objects: [...sheet.objects, ...copiesFor(sheet.objects, objects)],
        })),
      longer,
    );
  });
  const again = await open(await fileOf(result));
  const shown = readDeck(again).slides.flatMap(({ content }) => content().objects.filter(isWhole));
  // The first slide has one chart and its copy another, and pasting adds one to each of three
  // slides: 1 + 1 + 3 = 5. The diagrams add up the same way.
  expect(shown.filter((object) => object.kind === 'chart')).toHaveLength(5);
  // The one item is the shape from the drawing part, so a copied diagram counts only if its
  // drawing can still be reached.
  expect(shown.filter((object) => object.kind === 'kept' && object.items?.length === 1)).toHaveLength(5);
  // Lists the target of each relationship in the package, so a part that two others point to
  // appears twice and makes the list longer than its set. Relationships without a part fall back
  // to an empty name, which the pattern passes over.
  const owned = again.names.flatMap((name) =>
    again.rels(name).flatMap(({ part = '' }) => (/charts|embeddings|diagrams/.test(part) ? [part] : [])),
  );
  expect(owned).toHaveLength(new Set(owned).size);

  // What is deleted leaves nothing behind.
  const emptied = await save(again, (deck) =>
    deck.slides.reduce(
      (now, { key }) =>
        changeSheet(now, key, (sheet) => ({ ...sheet, objects: sheet.objects.filter((object) => !isWhole(object)) })),
      deck,
    ),
  );
  const { names } = await open(await fileOf(emptied));
  expect(names.filter((name) => /charts|embeddings|diagrams/.test(name))).toEqual([]);
});

test('a group that is copied to another slide or presentation brings the parts of its members along once', async () => {
  const first = (deck: Deck) => deck.slides[0]?.key ?? '';
  const grouped = await save(await open(await diagramFile()), (deck) =>
    changeSheet(deck, first(deck), (sheet) => {
      // Members are picked by kind but handed to groupObjects by id, and the slide's other objects
      // stay outside the group.
      const members = sheet.objects.filter(({ kind }) => kind === 'chart' || kind === 'kept');
      return { ...sheet, objects: groupObjects(sheet.objects, new Set(members.map(({ id }) => id)), 'Group').objects };
    }),
  );
  const pkg = await open(await fileOf(grouped));
  // Counts files that lie directly in these folders. Relationship files sit one level deeper, in
  // _rels, and are left out.
  const partsOf = ({ names }: SourcePackage) =>
    names.filter((name) => /(charts|embeddings|diagrams)\/[^/]*$/.test(name));
  const once = partsOf(pkg).length;
  // The group is taken from the saved and reopened file, so what gets pasted has been read from a
  // package and not just built in memory.
  const group = readDeck(pkg)
    .slides[0]?.content()
    .objects.find(({ kind }) => kind === 'group');
  if (!group) throw new Error('The deck has a group');
  const paste = (deck: Deck, key: string) =>
    changeSheet(deck, key, (sheet) => ({
      ...sheet,
      objects: [...sheet.objects, ...copiesFor(sheet.objects, [group])],
    }));
  // The new presentation starts without such parts, so it must end with exactly as many as the
  // group needs.
  const elsewhere = await open(await fileOf(await save(newDeckPackage(), (deck) => paste(deck, first(deck)))));
  expect(partsOf(elsewhere)).toHaveLength(once);
  const beside = await open(await fileOf(await save(pkg, (deck) => paste(deck, deck.slides[1]?.key ?? ''))));
  // Within the same presentation the original keeps its parts and the copy gets its own, hence
  // twice the number.
  expect(partsOf(beside)).toHaveLength(2 * once);
  for (const { slides } of [readDeck(elsewhere), readDeck(beside)]) {
    const pasted = slides.at(-1)?.content().objects.at(-1);
    // If the last object is not a group, the expression gives false and the comparison fails.
    expect(pasted?.kind === 'group' && pasted.items.map(({ kind }) => kind)).toEqual(['chart', 'kept']);
  }
});

test('a chart that is pasted into another presentation leaves the data behind that have been replaced', async () => {
  const shown = readDeck(await openFile(await deckFile())).slides[0]?.content().objects ?? [];
  const changed = shown.flatMap((object) => (object.kind === 'chart' ? edited(object, { chart: sample() }) : []));
  // The slide's objects are replaced by the pasted chart alone, so the first object read back is
  // that chart.
  const result = await save(newDeckPackage(), (deck) =>
    changeSheet(deck, deck.slides[0]?.key ?? '', ({ objects }) => ({ objects: copiesFor(objects, changed) })),
  );
  const pkg = await open(await fileOf(result));
  const [chart] = readDeck(pkg).slides[0]?.content().objects ?? [];
  expect(chart?.kind === 'chart' && pkg.text(chart.part)).toContain('<c:v>4.3</c:v>');
  // Two files are expected in these folders together. Had the replaced data come along as well,
  // there would be more.
  expect(pkg.names.filter((name) => /(charts|embeddings)\/[^/]*$/.test(name))).toHaveLength(2);
});

test('a row above the first of a table and a new first line of notes are saved where they stand', async () => {
  const pkg = await openFile(await deckFile());
  const table = (deck: Deck) => deck.slides[0]?.content().objects.find((object) => object.kind === 'table');
  const made = tableWith([['one'], ['two']], '90', { w: 720, h: 405 });
  // Changes the objects and the notes of the first slide in one go. The notes page is built from
  // the existing one, or from null where the slide has none, and is then returned by a fixed
  // function.
  const change = (deck: Deck, objects: (old: readonly DrawingObject[]) => DrawingObject[], notes: string) => {
    const key = deck.slides[0]?.key ?? '';
    const page = withNotesText(deck.slides[0]?.notes() ?? null, notes);
    const changed = changeSheet(deck, key, (sheet) => ({ ...sheet, objects: objects(sheet.objects) }));
    return changeSlide(changed, key, (slide) => ({ ...slide, notes: () => page }));
  };
  const first = await open(await fileOf(await save(pkg, (deck) => change(deck, (old) => [...old, made], 'a\nb'))));
  const withRow = (object: DrawingObject) =>
    object.kind === 'table' ? edited(object, { table: insertRow(object.table, 0) }) : object;
  // The row goes in after a save and a reopening, so it has to be placed among rows that already
  // exist in the file, and the same holds for the new line of notes.
  const second = await open(
    await fileOf(await save(first, (deck) => change(deck, (old) => old.map(withRow), 'new\na\nb'))),
  );
  const deck = readDeck(second);
  const rows = table(deck)?.table.rows.map(({ cells }) => cells[0]?.text.paragraphs[0]?.runs[0]?.text);
  // The new row comes first and its cell has no run yet, which reads as undefined.
  expect(rows).toEqual([undefined, 'one', 'two']);
  expect(notesText(deck.slides[0]?.notes() ?? null)).toBe('new\na\nb');
});

test('a link keeps its sound when its tip changes, and those to a deleted slide go with it', async () => {
  const link = (name: string, content = '') =>
    `<a:${name} xmlns:a="${NS.a}" r:id="rId90" action="ppaction://hlinksldjump">${content}</a:${name}>`;
  const links = link('hlinkClick', '<a:snd r:embed="rId91" name="click.wav"/>') + link('hlinkHover');
  // Skips past the slide's own group properties, which have a cNvPr too, and puts the links into
  // the next one. That tag may be self-closing or empty: <p:cNvPr id="2"/> becomes <p:cNvPr
  // id="2">, the links, </p:cNvPr>.
  const bytes = await withParts(await deckFile(), {
    'ppt/slides/slide1.xml': (xml) =>
      xml.replace(/(<\/p:nvGrpSpPr>[^]*?<p:cNvPr [^>]*?)(\/>|><\/p:cNvPr>)/, `$1>${links}</p:cNvPr>`),
    'ppt/slides/_rels/slide1.xml.rels': (xml) =>
      xml.replace(
        '</Relationships>',
        `<Relationship Id="rId90" Type="${NS.rel}/slide" Target="slide2.xml"/><Relationship Id="rId91" Type="${NS.rel}/audio" Target="../media/click.wav"/></Relationships>`,
      ),
    'ppt/media/click.wav': () => 'RIFF',
    '[Content_Types].xml': (xml) =>
      xml.replace('<Default ', '<Default Extension="wav" ContentType="audio/wav"/><Default '),
  });
  const pkg = await open(bytes);
  const [first] = readDeck(pkg).slides;
  const savedSlide = async (change: (deck: Deck) => Deck) => {
    const { files } = await save(pkg, change);
    return textOf(files.find(({ name }) => name === first?.source?.part)?.data ?? '');
  };
  const told = await savedSlide((deck) =>
    changeSheet(deck, deck.slides[0]?.key ?? '', (sheet) => ({
      ...sheet,
      objects: sheet.objects.map((object) =>
        object.link ? edited(object, { link: { ...object.link, tip: 'Look' } }) : object,
      ),
    })),
  );
  expect(told).toMatch(
    /<a:hlinkClick [^>]*tooltip="Look"[^>]*><a:snd r:embed="rId91" name="click.wav"\/><\/a:hlinkClick>/,
  );
  // The hover link shares the relationship of the click link and must outlast an edit of the tip.
  expect(told).toContain('<a:hlinkHover ');
  // Dropping the second slide takes away the target of both links. The first slide is not edited
  // itself, yet its part has to be written without them.
  expect(await savedSlide((deck) => ({ ...deck, slides: deck.slides.slice(0, 1) }))).not.toContain('hlink');
});

test('a deck takes over the design of another, in other colours, and is whole without its own', async () => {
  const pkg = await openFile(await deckFile());
  const opened = readDeck(pkg);
  // The adopted deck is saved against the deck as opened, so the save has to bring in the new
  // masters and layouts and drop the old ones.
  const adopted = adoptDesign(opened, readDeck(newDeckPackage()));
  const [master] = adopted.masters;
  const [night] = DESIGNS.filter(({ name }) => name === 'Night');
  if (!master || !night) throw new Error('There is a design to take over');
  const deck = applyDesign(adopted, master, night);
  const result = await saveDeck({ pkg, opened, deck, format: formats.pptx!, doc: {} });
  const file = join(tempDir(), 'designed.pptx');
  writeFileSync(file, await fileOf(result));
  const again = await openFile(file);
  expect(again.problems()).toEqual([]);
  const now = readDeck(again);
  expect(now.masters.map(({ content }) => content().themeName)).toEqual(['Night']);
  // Tables write in "dk1" on pale cells, so that stays dark where the ground is.
  const [dark, light] = ['#16202C', '#F3F6FA'];
  expect(now.masters[0]?.content().theme.colors).toMatchObject({ bg1: dark, tx1: light, dk1: dark, lt1: light });
  expect(now.layouts.map(({ name }) => name)).toEqual(adopted.layouts.map(({ name }) => name));
  // Each slide must name a layout that exists in the saved deck, not one that went away with the
  // old design.
  expect(new Set(now.slides.map(({ layout }) => layout)).isSubsetOf(new Set(now.layouts.map(({ key }) => key)))).toBe(
    true,
  );
  const held = ({ slides }: Deck) => slides.map(({ content }) => content().objects.map((one) => one.placeholder));
  expect(held(now)).toEqual(held(adopted));
  const [title] = now.masters[0]?.content().objects ?? [];
  // The right edge of the title lies at 900/960 of the page width, whatever that width is: on a
  // page 720 wide it is 675.
  expect(Math.round((title?.x ?? 0) + (title?.w ?? 0))).toBe(Math.round((now.size.w * 900) / 960));
  expect(again.names.filter((name) => /slideMasters\/[^/]*$/.test(name))).toHaveLength(1);
  await convertOffice([file], 'pdf');
});

test('a slide of another presentation is read again where it was shown', async () => {
  const from = readDeck(await openFile(await deckFile()));
  const pkg = newDeckPackage();
  // Boxes of the last slide's objects, rounded so that small fractions lost in writing and reading
  // do not count as a move.
  const places = (deck: Deck) =>
    deck.slides
      .at(-1)
      ?.content()
      .objects.map(({ x, y, w, h }) => [x, y, w, h].map(Math.round));
  let shown: ReturnType<typeof places>;
  const result = await save(pkg, (deck) => {
    const longer = insertSlides(deck, [adopted(deck, from.slides[0]!, from)], 1);
    // Measured before the save, on the deck in memory, to be compared with what the saved file
    // gives.
    shown = places(longer);
    expect(longer.layouts.find(({ key }) => key === longer.slides[1]?.layout)?.type).not.toBe('title');
    return longer;
  });
  expect(places(readDeck(await open(await fileOf(result))))).toEqual(shown);
});

test('a new presentation is whole before anything is in it', async () => {
  const pkg = newDeckPackage();
  // Checked on the package as built, before saveDeck has had a chance to add or rewrite anything.
  expect(pkg.problems()).toEqual([]);
  const file = join(tempDir(), 'new.pptx');
  writeFileSync(file, await fileOf(await save(pkg, (deck) => deck)));
  await convertOffice([file], 'pdf');
});
