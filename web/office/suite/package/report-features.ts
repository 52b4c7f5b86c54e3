import { parse } from './source-text.ts';
import { transitionalXML } from './strict.ts';
import type { PartData, Writer } from './writer.ts';
import { decode, elementsOf, type XmlElement } from './xml-tree.ts';

export interface FeatureReport {
  /** Whether a part with this root element is to be compared. */
  accepts: (root: XmlElement) => boolean;
  /** The feature that an element stands for. */
  classify: (element: XmlElement) => string | null | undefined;
  /** For each feature that `classify` can give. */
  labels: Readonly<Record<string, string | { text: string; notify: boolean }>>;
}

function count(root: XmlElement | null, classify: FeatureReport['classify']): Map<string, number> {
  const counts = new Map<string, number>();
  for (const element of root ? elementsOf(root) : []) {
    const feature = classify(element);
    if (feature) counts.set(feature, (counts.get(feature) ?? 0) + 1);
  }
  return counts;
}

/** Null for a part that isn't well-formed. */
function treeOf(data: PartData | null | undefined): XmlElement | null {
  if (data == null) return null;
  try {
    return parse(transitionalXML(typeof data === 'string' ? data : decode(data)));
  } catch {
    return null;
  }
}

/** Compares the parts that an app wrote with what it had read, and records what has become less. */
export function reportFeatures(writer: Writer, { accepts, classify, labels }: FeatureReport): void {
  const { pkg } = writer;
  if (!pkg) return;
  for (const part of pkg.names) {
    if (!/\.xml$/i.test(part) || writer.mode(pkg, part) === 'opaque') continue;
    const root = treeOf(pkg.text(part));
    if (!root || !accepts(root)) continue;
    const before = count(root, classify);
    if (before.size === 0) continue;
    const after = count(treeOf(writer.parts.get(writer.target(pkg, part) ?? '')), classify);
    for (const [feature, had] of before) {
      const missing = had - (after.get(feature) ?? 0);
      const label = labels[feature];
      if (missing <= 0 || label === undefined) continue;
      const { text, notify } = typeof label === 'string' ? { text: label, notify: false } : label;
      const what = `${text} (${missing}).`;
      writer.loss({ id: `content:${part}:${feature}`, what, where: part, action: 'conversion', notify });
    }
  }
}
