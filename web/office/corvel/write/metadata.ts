import { NS } from '../../suite/package/namespaces.ts';
import { XML_DECLARATION } from '../../suite/package/relationships.ts';
import { parse } from '../../suite/package/source-text.ts';
import { childOf, childrenOf, numberOf } from '../read/fonts.ts';

const KIND = 'XLDAPR';

/** By this mark of a cell, programs know an array that takes as many cells as it has results. */
const PART =
  `${XML_DECLARATION}<metadata xmlns="${NS.s}" xmlns:xda="http://schemas.microsoft.com/office/spreadsheetml/2017/dynamicarray">` +
  `<metadataTypes count="1"><metadataType name="${KIND}" minSupportedVersion="120000" copy="1" pasteAll="1" pasteValues="1" merge="1" splitFirst="1" rowColShift="1" clearFormats="1" clearComments="1" assign="1" coerce="1" cellMeta="1"/></metadataTypes>` +
  `<futureMetadata name="${KIND}" count="1"><bk><extLst><ext uri="{bdbb8cdc-fa1e-496e-a857-3c3f30c029c3}"><xda:dynamicArrayProperties fDynamic="1" fCollapsed="0"/></ext></extLst></bk></futureMetadata>` +
  '<cellMetadata count="1"><bk><rc t="1" v="0"/></bk></cellMetadata></metadata>';

/** The marks that cells can have beside their contents. */
export class CellMetadata {
  private readonly known: number | null;
  private readonly isNew: boolean;
  private used = false;

  /** `part` is the file's own list of marks. */
  constructor(part: string | null) {
    this.isNew = part === null;
    if (part === null) {
      this.known = 1;
      return;
    }
    const root = parse(part);
    const kinds = childrenOf(childOf(root, 'metadataTypes'), 'metadataType');
    const kind = kinds.findIndex((entry) => entry.getAttribute('name') === KIND) + 1;
    const marks = childrenOf(childOf(root, 'cellMetadata'), 'bk');
    const mark = marks.findIndex((entry) => numberOf(childOf(entry, 'rc'), 't') === kind) + 1;
    this.known = kind > 0 && mark > 0 ? mark : null;
  }

  /** The number of the mark for arrays that spill; null when the file has marks of other kinds only. */
  spilling(): number | null {
    this.used = true;
    return this.known;
  }

  /** The part to add, when a new one is needed. */
  get added(): string | null {
    return this.isNew && this.used ? PART : null;
  }
}
