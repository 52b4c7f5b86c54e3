/*
 * Reads the styles part: the document's defaults and its styles, filed by id. The styles function
 * reads the style elements in order and hands their property elements to a PropertyReader, which
 * the caller supplies. Table styles take a second step, in which the same three property groups
 * are read for the table as a whole and for its conditional parts.
 */
import { at, kid, kids, present } from '../../suite/drawing/read/elements.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { readFrom } from '../../suite/source/origins.ts';
import { readWhenAsked } from './lazy.ts';
import type { Style, Styles, StyleType, TableStyle } from '../model/document.ts';
import { flag, valueOf, whole } from './measures.ts';
import type { PropertyReader } from './properties.ts';

function tableParts(element: XmlElement, reader: PropertyReader) {
  return {
    tblPr: reader.table(kid(element, 'tblPr')),
    trPr: reader.row(kid(element, 'trPr')),
    tcPr: reader.cell(kid(element, 'tcPr')),
  };
}

function tableStyle(element: XmlElement, reader: PropertyReader): TableStyle {
  // Parts are filed by their type, such as firstRow, so a later part of the same type replaces an
  // earlier one.
  const parts = kids(element, 'tblStylePr').map((part) => {
    const text = { pPr: reader.paragraph(kid(part, 'pPr')), rPr: reader.run(kid(part, 'rPr')) };
    return [at(part, 'type') ?? '', { ...tableParts(part, reader), ...text }] as const;
  });
  return { ...tableParts(element, reader), parts: Object.fromEntries(parts) };
}

function style(element: XmlElement, reader: PropertyReader): Style {
  const type = (at(element, 'type') ?? 'paragraph') as StyleType;
  const id = at(element, 'styleId') ?? '';
  // A missing attribute counts as no, and no becomes undefined rather than false.
  const isYes = (name: string) => /^(1|true|on)$/.test(at(element, name) ?? '') || undefined;
  // A style without a name goes by its id.
  const record: Style = {
    id,
    type,
    name: valueOf(element, 'name') ?? id,
    pPr: reader.paragraph(kid(element, 'pPr')),
    rPr: reader.run(kid(element, 'rPr')),
    ...present({
      basedOn: valueOf(element, 'basedOn'),
      next: valueOf(element, 'next'),
      linked: valueOf(element, 'link'),
      isDefault: isYes('default'),
      custom: isYes('customStyle'),
      hidden: flag(element, 'semiHidden') || flag(element, 'hidden') || undefined,
      quick: flag(element, 'qFormat'),
      priority: whole(kid(element, 'uiPriority'), 'val'),
    }),
  };
  // Handed over as a function, so what the table elements say is not read at this point but when
  // readWhenAsked calls for it.
  if (type === 'table') readWhenAsked(record, 'table', () => tableStyle(element, reader));
  return readFrom(record, element);
}

export function styles(root: XmlElement, reader: PropertyReader): Styles {
  const defaults = kid(root, 'docDefaults');
  const found = kids(root, 'style').map((element) => style(element, reader));
  const record: Styles = {
    defaults: {
      pPr: reader.paragraph(kid(kid(defaults, 'pPrDefault'), 'pPr')),
      rPr: reader.run(kid(kid(defaults, 'rPrDefault'), 'rPr')),
    },
    // Of two styles with one id, the first counts.
    byId: Object.fromEntries(
      Array.from(
        Map.groupBy(found, ({ id }) => id),
        ([id, [first]]) => [id, first as Style],
      ),
    ),
  };
  return readFrom(record, root);
}
