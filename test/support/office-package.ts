import { KNOWN_NS, NS } from '../../web/office/suite/package/namespaces.ts';
import { RELATIONSHIPS_TYPE } from '../../web/office/suite/package/writer.ts';
import { write } from '../../web/office/suite/package/zip.ts';

/** Declarations for the usual prefixes. */
export const XMLNS = Object.entries(KNOWN_NS)
  .map(([prefix, namespace]) => `xmlns:${prefix}="${namespace}"`)
  .join(' ');

/** A relationships part from ids to `[type, target]`; a type without a scheme is an office one. */
export function relationships(entries: Record<string, [type: string, target: string, mode?: 'External']>): string {
  const list = Object.entries(entries).map(([id, [type, target, mode]]) => {
    const full = type.includes(':') ? type : `${NS.rel}/${type}`;
    return `<Relationship Id="${id}" Type="${full}" Target="${target}"${mode ? ` TargetMode="${mode}"` : ''}/>`;
  });
  return `<Relationships xmlns="${NS.pkg}">${list.join('')}</Relationships>`;
}

/** The bytes of an archive with these parts, all of them of plain XML or picture types unless `types` says more. */
export async function archive(
  parts: Record<string, string | Uint8Array>,
  types: Record<string, string> = {},
): Promise<Uint8Array<ArrayBuffer>> {
  const overrides = Object.entries(types).map(
    ([part, type]) => `<Override PartName="/${part}" ContentType="${type}"/>`,
  );
  const contentTypes =
    `<Types xmlns="${NS.ct}"><Default Extension="rels" ContentType="${RELATIONSHIPS_TYPE}"/>` +
    '<Default Extension="xml" ContentType="application/xml"/><Default Extension="png" ContentType="image/png"/>' +
    `${overrides.join('')}</Types>`;
  const inputs = Object.entries({ '[Content_Types].xml': contentTypes, ...parts });
  const blob = await write(inputs.map(([name, data]) => ({ name, data })));
  return new Uint8Array(await blob.arrayBuffer());
}
