// What a run has made becomes documents that belong to the board.

import { fileKind } from '../../../../src/common/board/editing/input-rules.ts';
import { placeTurnPaths } from '../../../../src/common/board/model/generation.ts';
import type { CanvasNode, Size } from '../../../../src/common/board/model/records.ts';
import type { EntryDetail } from '../../../../src/common/knowledge/records.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import { runtimeAsset } from '../../entries/files.ts';
import type { Tr } from '../../texts/dictionary.ts';
import { type Attachments, firstLine, type Host } from '../session/attachments.ts';
import type { RunControl } from './runs.ts';
import { friendlyStamp } from './stamp.ts';

/** What a card shows of its outputs. */
export interface Output {
  /** The path and the id of the document on show. */
  file: string;
  entry: string;
  /** The folder with all outputs, when there are several. */
  root?: string;
  /** The size of a picture, when it can be told. */
  picture?: Size | null;
}

export const hasOutput = ({ file, gen }: CanvasNode): boolean => Boolean(file || gen?.root);

type Shown = Pick<EntryDetail, 'id' | 'path' | 'assets'>;

const nameOf = ({ assets, path }: Shown) => assets[0]?.name ?? path;

/** Pictures say the most, then films, then sounds, then texts. */
export function preferred<Entry extends Shown>(entries: readonly Entry[]): Entry | undefined {
  const ofKind = (kind: string) => entries.find((entry) => fileKind(nameOf(entry)) === kind);
  const isText = ({ path }: Entry) => /\.(?:md|txt)$/i.test(path);
  return ofKind('image') ?? ofKind('video') ?? ofKind('audio') ?? entries.find(isText) ?? entries[0];
}

interface Context {
  os: Pick<Os, 'fileUrl'>;
  tr: Tr;
  attachments: Attachments;
}

export function createOutputs({ os, tr, attachments }: Context) {
  async function outputOf({ kb }: Host, entry: Shown, root?: string): Promise<Output> {
    const name = nameOf(entry);
    const isPicture = fileKind(name) === 'image' && entry.assets.length > 0;
    const picture = isPicture ? await pictureSize(os.fileUrl(runtimeAsset(kb, entry.id, name))) : null;
    return { file: entry.path, entry: entry.id, picture, ...(root && { root }) };
  }

  return {
    /** Files of the workspace. Several of them, or one in a folder, come into a document of their own. */
    async ofFiles(host: Host, paths: readonly string[], title: string, { tell }: RunControl): Promise<Output> {
      const files = placeTurnPaths(paths);
      const [first] = files;
      if (!first) throw new Error(tr('canvasGenFail'));
      tell({ phase: 'ingest', at: 0, of: files.length });
      if (files.length === 1 && !first.rel.includes('/')) {
        return outputOf(host, await attachments.ingest(host, first.src, { title }));
      }

      const folder = await attachments.create(host, `${tr('canvasGenName')} ${friendlyStamp()}`);
      const entries: EntryDetail[] = [];
      let failure: unknown;
      for (const [index, { src, rel }] of files.entries()) {
        tell({ at: index + 1 });
        const dirPath = rel.split('/').slice(0, -1).join('/');
        try {
          entries.push(await attachments.ingest(host, src, { parent: folder.id, dirPath }));
        } catch (error) {
          failure = error;
        }
      }
      const shown = preferred(entries);
      if (!shown) throw failure;
      return outputOf(host, shown, folder.id);
    },

    async ofText(host: Host, text: string, title: string): Promise<Output> {
      const { path: file, id: entry } = await attachments.create(host, firstLine(title) || tr('canvasGenText'), text);
      return { file, entry };
    },
  };
}

/** Null for what can't be shown. */
async function pictureSize(url: string): Promise<Size | null> {
  const picture = new Image();
  picture.src = url;
  try {
    await picture.decode();
    return { width: picture.naturalWidth, height: picture.naturalHeight };
  } catch {
    return null;
  }
}
