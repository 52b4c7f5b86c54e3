/*
 * Turns a document into the parts of a package and hands them to `savePackage`. Which parts there
 * are and whether they changed is settled at once in `parts`, while their text is made by `write`
 * callbacks, which get the relationships and the session of the output. A record with an origin is
 * as it was read; an edited one leads back to its original, whose text and offsets are the basis
 * of the edits. A part with no text to start from is built whole.
 */
import { newMedia, writeContext } from '../../suite/drawing/write/part-context.ts';
import { tag } from '../../suite/drawing/write/markup.ts';
import { format } from '../../suite/package/formats.ts';
import type { LossDocument } from '../../suite/package/losses.ts';
import { NS } from '../../suite/package/namespaces.ts';
import type { OutputSession, RelationshipBuilder } from '../../suite/package/output.ts';
import { XML_DECLARATION } from '../../suite/package/relationships.ts';
import { patch, type XmlEdit } from '../../suite/package/source-text.ts';
import type { PackageOutput } from '../../suite/package/writer.ts';
import type { Bytes } from '../../suite/package/zip.ts';
import { originalOf, originOf } from '../../suite/source/origins.ts';
import { type DocumentPart, savePackage } from '../../suite/source/save-package.ts';
import type { Story, TextBox } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { BodyWriter } from './body.ts';
import { listsXml } from './lists.ts';
import { sectionXml } from './section.ts';
import { settingsXml } from './settings.ts';
import { stylesXml } from './styles.ts';

const WORD = 'application/vnd.openxmlformats-officedocument.wordprocessingml';

/** Of a record that was read whole from its part. */
const isRead = (record: object): boolean => originOf(record) !== undefined;

/**
 * Binds a body writer to one part: `text` is what the offsets of edits count from, and
 * relationships made through `context` belong to that same part.
 */
interface PartWriter {
  text: string;
  body: BodyWriter;
  context: ConstructorParameters<typeof BodyWriter>[0];
}

class DocumentWriter {
  private readonly doc: Doc;
  private readonly media: ReadonlyMap<string, Bytes>;

  constructor(doc: Doc, media: ReadonlyMap<string, Bytes>) {
    this.doc = doc;
    this.media = media;
  }

  /** What writing text needs of its part. `text` is that from which the part's records were read. */
  private writer(text: string, part: string, rels: RelationshipBuilder, session: OutputSession): PartWriter {
    const { pkg } = this.doc.source;
    const from = pkg?.has(part) ? { pkg, part } : undefined;
    const drawings = writeContext({
      session,
      rels,
      vocabulary: 'wps',
      media: this.media,
      ...(from && { from }),
      // `body` is declared further down because the two need each other: the body takes the
      // drawings, and a drawing with a text box takes the body. This holds as long as `content` is
      // not called before `body` is set, which would throw.
      content: (content, old) => body.textBox(content as TextBox, old),
    });
    const relate = (type: string, target: string, external = false) => rels.add(`${NS.rel}/${type}`, target, external);
    const context = { text, drawings, relate, carry: drawings.carry };
    const body = new BodyWriter(context);
    return { text, body, context };
  }

  parts(): DocumentPart[] {
    const { source, styles, lists, settings } = this.doc;
    const { parts } = source;
    const simple = (
      name: string,
      kind: 'styles' | 'numbering' | 'settings',
      record: object,
      write: (writer: PartWriter) => string,
    ): DocumentPart => {
      // The path that the part has in the source wins over the usual name. Without such a path the
      // part is new and counts as changed, whatever its record says.
      const own = parts[kind];
      return {
        name: own ?? name,
        ...(own && { source: own }),
        contentType: `${WORD}.${kind}+xml`,
        changed: own ? !isRead(record) : true,
        write: (rels, session) => write(this.writer(originalText(record), own ?? name, rels, session)),
      };
    };
    const known = [
      simple('word/styles.xml', 'styles', styles, ({ text, context }) => stylesXml(text, styles, context)),
      simple('word/numbering.xml', 'numbering', lists, ({ text, context }) => listsXml(text, lists, context)),
      simple('word/settings.xml', 'settings', settings, ({ text }) => settingsXml(text, settings)),
    ];
    // The filter pairs `known` with `[styles, lists, settings]` by index, so both must keep one
    // order. Its test for a new part has to agree with `addedParts`, or a part would be written
    // without a relationship to it, or the reverse.
    return [
      this.main(),
      // A part that the file lacks is made only when there is something to say in it.
      ...known.filter(({ source: own }, i) => own !== undefined || !isRead([styles, lists, settings][i] ?? {})),
      ...Object.values(this.doc.stories).flatMap((story) => this.headerOrFooter(story)),
      ...this.notes('footnote'),
      ...this.notes('endnote'),
    ];
  }

  /**
   * The last section is written into this part as well, so a change to it counts here. So does an
   * added part: its relationship is made inside `write`, which therefore has to run.
   */
  private main(): DocumentPart {
    const { main, section, source } = this.doc;
    const name = source.parts.main ?? 'word/document.xml';
    const before = originalOf(main);
    const added = this.addedParts();
    return {
      name,
      source: name,
      changed: !isRead(main) || !isRead(section) || added.length > 0,
      write: (rels, session) => {
        const text = originalText(main);
        const { body, context } = this.writer(text, name, rels, session);
        const edits = this.storyEdits(main, body);
        const place = originOf(originalOf(section) ?? section);
        if (!isRead(section)) {
          const xml = sectionXml(section, context);
          // Finds the closing tag of the element that the body was read from, for a section that
          // has no place in this text yet. In `<w:body><w:p/></w:body>` the element ends at 23,
          // the search goes back from 22 and gives 14, so the section lands behind the last
          // paragraph.
          const end = text.lastIndexOf('</', (originOf(before ?? main)?.end ?? text.length) - 1);
          edits.push(
            place?.text === text ? { start: place.start, end: place.end, value: xml } : { start: end, end, value: xml },
          );
        }
        // These targets must equal the default names that `parts` and `notes` give to new parts.
        for (const kind of added) rels.add(`${NS.rel}/${kind}`, `/word/${kind}.xml`);
        return patch(text, edits);
      },
    };
  }

  /** The kinds of parts that this save adds, which are reached from the main one. */
  private addedParts(): string[] {
    const { source, stories, lists, settings, styles } = this.doc;
    const hasNotes = (kind: string) => Object.values(stories).some((story) => story.kind === kind);
    // Notes are needed once a story of their kind exists, the other three once their record is no
    // longer as it was read. A kind that has a path in the source is dropped below, as it needs no
    // new relationship.
    const isNeeded = {
      footnotes: hasNotes('footnote'),
      endnotes: hasNotes('endnote'),
      numbering: !isRead(lists),
      settings: !isRead(settings),
      styles: !isRead(styles),
    };
    return Object.entries(isNeeded).flatMap(([kind, needed]) =>
      needed && !source.parts[kind as keyof typeof isNeeded] ? [kind] : [],
    );
  }

  private storyEdits(story: Story, body: BodyWriter): XmlEdit[] {
    const before = originalOf(story);
    const origin = before && originOf(before);
    // A story that is new or still the one that was read gives no edits. New headers, footers and
    // notes are written whole by their own methods.
    if (!before || !origin || before === story) return [];
    // The content begins right after the start tag: if `<w:hdr>` opens at 100, its `>` is at 106
    // and `start` is 107.
    const start = origin.text.indexOf('>', origin.start) + 1;
    return body.blockEdits(before.blocks, story.blocks, start);
  }

  private headerOrFooter(story: Story): DocumentPart[] {
    if (story.kind !== 'header' && story.kind !== 'footer') return [];
    // The id of a header or footer is also the path of its part, so it can be looked up in the
    // package.
    const isOld = this.doc.source.pkg?.has(story.id) === true;
    // One that was made and given up again leads nowhere.
    if (!isOld && !this.isShown(story.id)) return [];
    const root = story.kind === 'header' ? 'hdr' : 'ftr';
    return [
      {
        name: story.id,
        ...(isOld && { source: story.id }),
        contentType: `${WORD}.${story.kind}+xml`,
        changed: !isRead(story),
        write: (rels, session) => {
          const text = originalText(story);
          const { body } = this.writer(text, story.id, rels, session);
          return isOld ? patch(text, this.storyEdits(story, body)) : newPart(root, body.blocks(story.blocks));
        },
      },
    ];
  }

  private isShown(story: string): boolean {
    const { main, section } = this.doc;
    const sections = [section, ...main.blocks.flatMap((block) => (block.t === 'p' ? (block.pPr.section ?? []) : []))];
    return sections.some(({ headers, footers }) =>
      [...Object.values(headers), ...Object.values(footers)].includes(story),
    );
  }

  private notes(kind: 'footnote' | 'endnote'): DocumentPart[] {
    const own = this.doc.source.parts[`${kind}s`];
    const name = own ?? `word/${kind}s.xml`;
    const stories = Object.values(this.doc.stories).filter((story) => story.kind === kind);
    // One note with an origin is enough, since the origin holds the text of the whole part. With
    // none, `pkgText` is empty and the part is built anew.
    const old = stories.map((story) => originOf(originalOf(story) ?? story)).find((origin) => origin !== undefined);
    if (!own && stories.length === 0) return [];
    const pkgText = own && old ? old.text : '';
    return [
      {
        name,
        ...(own && { source: own }),
        contentType: `${WORD}.${kind}s+xml`,
        changed: stories.some((story) => !isRead(story)),
        write: (rels, session) => {
          const { body } = this.writer(pkgText, name, rels, session);
          // The `w:id` is what follows the slash: "footnote/3" gives "3". An id without a slash is
          // taken whole, as `indexOf` gives -1 and the slice starts at 0.
          const note = ({ id, blocks }: Story) =>
            tag(`w:${kind}`, { 'w:id': id.slice(id.indexOf('/') + 1) }, body.blocks(blocks));
          // Notes with an original are edited where they stand; those without are put before the
          // closing tag of the root.
          const added = stories.filter((story) => !originalOf(story)).map(note);
          if (!pkgText) return newPart(`${kind}s`, separators(kind) + added.join(''));
          const end = pkgText.lastIndexOf('</');
          const edits = stories.flatMap((story) => this.storyEdits(story, body));
          return patch(pkgText, [...edits, { start: end, end, value: added.join('') }]);
        },
      },
    ];
  }
}

/**
 * Goes by the original if the record has one, or else by the record itself. The empty string means
 * that no text was read, and `settingsXml` then starts from a bare root.
 */
function originalText(record: object): string {
  return originOf(originalOf(record) ?? record)?.text ?? '';
}

/**
 * Declares just two prefixes, so content that uses others must declare them on its own elements.
 */
const newPart = (root: string, content: string): string =>
  `${XML_DECLARATION}<w:${root} xmlns:w="${NS.w}" xmlns:r="${NS.rel}">${content}</w:${root}>`;

/** The lines above notes, which every part of notes begins with. */
const separators = (kind: string): string =>
  [
    ['separator', -1],
    ['continuationSeparator', 0],
  ]
    .map(([type, id]) => `<w:${kind} w:type="${type}" w:id="${id}"><w:p><w:r><w:${type}/></w:r></w:p></w:${kind}>`)
    .join('');

/** Writes a document in its own format or another one of the family, as "dotx". */
export async function saveDocument(doc: Doc, ext: string, losses: LossDocument = {}): Promise<PackageOutput> {
  const { pkg } = doc.source;
  const parts = new DocumentWriter(doc, await newMedia()).parts();
  return savePackage({ pkg, doc: losses, format: format({ pkg }, ext, 'docx'), parts });
}
