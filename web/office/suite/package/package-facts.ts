import type { IdentityName } from './identities.ts';
import { identityAttribute } from './identity-attribute.ts';
import { foldNamespace, NS, STRICT_ROOT } from './namespaces.ts';
import type { SourcePackage } from './source-package.ts';
import { elementsMentioning, parse } from './source-text.ts';
import type { XmlElement } from './xml-tree.ts';

/** What every save of a document needs to know of the package it was opened from. */
export interface PackageFacts {
  strict: boolean;
  identities: Omit<IdentityName, 'source'>[];
}

/** Text without any of these holds no identity, and need not be parsed. */
const MAY_IDENTIFY = new RegExp(
  [
    'docPr|cNvPr|cTn|bookmark|perm(?:Start|End)|sld(?:Master|Layout)?Id|sheetId|cacheId|numId|abstractNumId|PicBulletId',
    'sdtPr|dxf|_x0000_|PrChange|numberingChange|cell(?:Ins|Del|Merge)',
    '<(?:[\\w.-]+:)?(?:nsid|ins|del|moveFrom|moveTo)[\\s/>]',
  ].join('|'),
);

/** Where an element begins that identifies by its value, or an attribute that identifies by its name. */
const IDENTITY = new RegExp(
  '<(?:[\\w.-]+:)?(?:control|nsid|tn|numId|abstractNumId|lvlPicBulletId|id|dxfs)[\\s>]|' +
    '\\s(?:[\\w.-]+:)?(?:id|type|spid|ShapeID|shapeid|grpId|sheetId|cacheId|numId|abstractNumId|numPicBulletId|dxfId)\\s*=',
  'g',
);

function identitiesIn(root: XmlElement, part: string): PackageFacts['identities'] {
  const found: PackageFacts['identities'] = [];
  for (const element of elementsMentioning(root, IDENTITY)) {
    if (element.localName === 'dxfs' && foldNamespace(element.namespaceURI) === NS.s) {
      // Cells refer to these formats by their position.
      element.children.forEach((_, position) => found.push({ scope: 'styles', kind: 'dxf', id: position }));
    }
    for (const attribute of element.attributes) {
      const identity = identityAttribute(element, attribute, part);
      if (identity) found.push({ scope: identity.scope, kind: identity.kind, id: identity.id });
    }
  }
  return found;
}

function scan(pkg: SourcePackage): PackageFacts {
  const identities: PackageFacts['identities'] = [];
  let strict = false;
  for (const name of pkg.names) {
    if (!/\.(?:xml|vml)$/i.test(name)) continue;
    const text = pkg.text(name) ?? '';
    const isMain = name === pkg.main && text.includes(STRICT_ROOT);
    if (!isMain && !MAY_IDENTIFY.test(text)) continue;
    let root: XmlElement;
    try {
      root = parse(text);
    } catch {
      // Whoever writes the part meets the failure; here it only has no identities.
      continue;
    }
    if (isMain) strict = root.namespaceURI?.startsWith(STRICT_ROOT) ?? false;
    identities.push(...identitiesIn(root, name));
  }
  return { strict, identities };
}

const known = new WeakMap<SourcePackage, PackageFacts>();

/** A package never changes, so it is searched once for all its saves. */
export function packageFacts(pkg: SourcePackage): PackageFacts {
  const facts = known.get(pkg) ?? scan(pkg);
  known.set(pkg, facts);
  return facts;
}
