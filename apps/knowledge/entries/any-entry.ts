import type { Entry } from '../../../src/common/knowledge/entry.ts';
import type { AssetFile } from '../../../src/common/knowledge/records.ts';

/** An entry as a list, a tree or a full read has it. */
export type AnyEntry = Partial<Omit<Entry, 'modality'>> & {
  modality?: string;
  assets?: readonly ((Pick<AssetFile, 'name'> & Partial<AssetFile>) | string)[];
};
