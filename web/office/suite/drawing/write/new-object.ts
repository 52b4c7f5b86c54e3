/*
 * Builds the bare element for an object that has no earlier text to start from. newObject picks
 * the vocabulary: inPages serves presentations and spreadsheets, inText word processing. The zero
 * boxes and empty relationship ids only give later steps something to find and change; objectXml
 * then fills in names, looks, content and place. An element left out here may therefore leave such
 * a step without effect, as changeChild does nothing when its child is missing.
 */
import type { DrawingObject } from '../model.ts';
import type { WriteContext } from './context.ts';
import { declared, tag } from './markup.ts';

const XFRM = '<a:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></a:xfrm>';
const GROUP_XFRM = XFRM.replace('</a:xfrm>', '<a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm>');
const TABLE = 'http://schemas.openxmlformats.org/drawingml/2006/table';
const CHART = 'http://schemas.openxmlformats.org/drawingml/2006/chart';
/**
 * The prefix c is declared by hand because declared doesn't know it; r is left to declared.
 */
const CHART_PART = `<c:chart xmlns:c="${CHART}" r:id=""/>`;

type Prefix = 'p' | 'xdr';

/** The names of an object. Presentations say there which placeholder it fills. */
function names(prefix: Prefix, kind: string, own: string, { placeholder }: DrawingObject): string {
  // The type obj is the schema's default for a placeholder, so it is left out.
  const { type, idx } = placeholder ?? {};
  const held = placeholder && tag('p:ph', { type: type === 'obj' ? undefined : type, idx });
  return tag(`${prefix}:${kind}`, {}, tag(`${prefix}:cNvPr`), own, prefix === 'p' && tag('p:nvPr', {}, held));
}

function frame(object: DrawingObject, prefix: Prefix, uri: string, content: string): string {
  const cNv = tag(`${prefix}:cNvGraphicFramePr`, {}, prefix === 'p' && tag('a:graphicFrameLocks', { noGrp: 1 }));
  return tag(
    `${prefix}:graphicFrame`,
    { macro: prefix === 'xdr' ? '' : undefined },
    names(prefix, 'nvGraphicFramePr', cNv, object),
    XFRM.replaceAll('a:xfrm', `${prefix}:xfrm`),
    tag('a:graphic', {}, tag('a:graphicData', { uri }, content)),
  );
}

const BLIP_FILL = '<a:blip r:embed=""/><a:stretch><a:fillRect/></a:stretch>';

function inPages(object: DrawingObject, prefix: Prefix): string {
  const macro = prefix === 'xdr' ? '' : undefined;
  // A placeholder that stands in its layout's place gets no box of its own, and placeXml later
  // leaves it so.
  const props = tag(`${prefix}:spPr`, {}, !object.placed && XFRM);
  switch (object.kind) {
    case 'shape': {
      const locks = object.placeholder && tag('a:spLocks', { noGrp: 1 });
      const cNv = tag(`${prefix}:cNvSpPr`, { txBox: object.textBox }, locks);
      return tag(`${prefix}:sp`, { macro, textlink: macro }, names(prefix, 'nvSpPr', cNv, object), props);
    }
    case 'picture': {
      const cNv = tag(`${prefix}:cNvPicPr`, {}, tag('a:picLocks', { noChangeAspect: 1 }));
      const fill = tag(`${prefix}:blipFill`, {}, BLIP_FILL);
      return tag(`${prefix}:pic`, { macro }, names(prefix, 'nvPicPr', cNv, object), fill, props);
    }
    case 'connector':
      return tag(`${prefix}:cxnSp`, { macro }, names(prefix, 'nvCxnSpPr', tag(`${prefix}:cNvCxnSpPr`), object), props);
    case 'group': {
      const own = names(prefix, 'nvGrpSpPr', tag(`${prefix}:cNvGrpSpPr`), object);
      // Members are not added here: groupXml puts them after grpSpPr, whose box also needs the
      // child offset and extent that it changes.
      return tag(`${prefix}:grpSp`, {}, own, tag(`${prefix}:grpSpPr`, {}, GROUP_XFRM));
    }
    case 'table':
      return frame(object, prefix, TABLE, '<a:tbl><a:tblPr/><a:tblGrid></a:tblGrid></a:tbl>');
    case 'chart':
      return frame(object, prefix, CHART, CHART_PART);
    case 'kept':
      throw new Error('An object that is only kept cannot be made');
  }
}

/** Word processors name the same things in other ways, and keep each picture in a vocabulary of its own. */
function inText(object: DrawingObject, inGroup: boolean): string {
  const props = tag('wps:spPr', {}, XFRM);
  switch (object.kind) {
    case 'shape':
      return tag(
        'wps:wsp',
        {},
        tag('wps:cNvPr'),
        tag('wps:cNvSpPr', { txBox: object.textBox }),
        props,
        tag('wps:bodyPr'),
      );
    case 'connector':
      return tag('wps:wsp', {}, tag('wps:cNvPr'), tag('wps:cNvCnPr'), props, tag('wps:bodyPr'));
    case 'picture':
      return tag(
        'pic:pic',
        {},
        tag('pic:nvPicPr', {}, tag('pic:cNvPr'), tag('pic:cNvPicPr')),
        tag('pic:blipFill', {}, BLIP_FILL),
        tag('pic:spPr', {}, XFRM),
      );
    case 'group': {
      const own = [tag('wpg:cNvPr'), tag('wpg:cNvGrpSpPr'), tag('wpg:grpSpPr', {}, GROUP_XFRM)];
      // The outermost group in a text has another element name than one nested in a group.
      return tag(inGroup ? 'wpg:grpSp' : 'wpg:wgp', {}, ...own);
    }
    case 'chart':
      // The bare chart element is the root here, a case that withChart checks for when it sets the
      // relationship id.
      return CHART_PART;
    default:
      // Tables end up here as well as objects that are only kept.
      throw new Error(`A text has no place for a new ${object.kind} among its shapes`);
  }
}

/** A new object's element, which holds nothing yet of what the object is like. */
export function newObject(object: DrawingObject, { vocabulary }: WriteContext, inGroup = false): string {
  return declared(vocabulary === 'wps' ? inText(object, inGroup) : inPages(object, vocabulary));
}
