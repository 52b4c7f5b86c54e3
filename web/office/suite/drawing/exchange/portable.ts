import type { SourcePackage } from '../../package/source-package.ts';
import { fitted } from '../edit/records.ts';
import type { ChartObject, DrawingObject, Link, Paragraph, Shape } from '../model.ts';
import { lookOf } from '../paint/look.ts';
import type { Surroundings } from '../paint/surroundings.ts';
import { bodyLook, objectTextStyles } from '../paint/text-look.ts';

/** What an app adds of its own objects. */
export interface PortableParts {
  around: Surroundings;
  /** A chart as it shows, and the document whose part it was read from. */
  chart: (object: ChartObject) => { chart: unknown; pkg: SourcePackage | null };
  /** The text of a box that the app has in records of its own. */
  text?: (content: unknown) => Paragraph[];
}

function portableText(shape: Shape, { around, text }: PortableParts): Shape['text'] {
  const { styles: _, ...body } = { ...shape.text, ...bodyLook(shape, around) };
  if (shape.content !== undefined && text) return { ...body, paragraphs: text(shape.content) };
  if (!shape.text) return undefined;
  const styles = objectTextStyles(shape, around);
  const paragraphs = shape.text.paragraphs.map(({ props, runs, endProps }): Paragraph => {
    const { paragraph, run } = styles(props.level ?? 0);
    return {
      props: { ...paragraph, ...props },
      runs: runs.map((one) => ({ ...one, props: withoutPlace({ ...run, ...one.props }) })),
      endProps: { ...run, ...endProps },
    };
  });
  return { ...body, paragraphs };
}

/** Links within a document lead nowhere in another one. */
function withoutPlace<T extends { link?: Link; hover?: Link }>(record: T): T {
  const { link, hover, ...rest } = record;
  return { ...rest, ...(link?.url && { link }), ...(hover?.url && { hover }) } as T;
}

/**
 * The object as a record that means the same in any document: what it takes from its page's styles and layout is its own.
 * Null for one that only its own document can show.
 */
export function portable(object: DrawingObject, parts: PortableParts): DrawingObject | null {
  const { placeholder: _placeholder, placed: _placed, ...free } = withoutPlace(object);
  const own = free as DrawingObject;
  switch (own.kind) {
    case 'shape': {
      const { style: _style, content: _content, text: _text, ...shape } = own;
      const text = portableText(object as Shape, parts);
      return { ...shape, ...lookOf(object as Shape, parts.around), ...(text && { text }) };
    }
    case 'picture': {
      const { style: _style, ...picture } = own;
      return { ...picture, ...lookOf(own, parts.around) };
    }
    case 'connector': {
      const { style, ...connector } = own;
      const { line = style?.line, shadow = style?.shadow } = own;
      return { ...connector, ...(line && { line }), ...(shadow !== undefined && { shadow }) };
    }
    case 'group':
      return { ...own, items: own.items.flatMap((item) => portable(item, parts) ?? []) };
    case 'chart': {
      const { chart, pkg } = parts.chart(object as ChartObject);
      return chart ? { ...own, chart, ...(pkg && { source: pkg.id }) } : null;
    }
    case 'table':
      return own;
    case 'kept': {
      const { items, media, what: _what, ...kept } = own;
      const inner = { x: 0, y: 0, w: own.w, h: own.h };
      if (items) return portable(fitted({ ...kept, kind: 'group', inner, items }), parts);
      return media ? { ...kept, kind: 'picture', media, geom: 'rect' } : null;
    }
  }
}
