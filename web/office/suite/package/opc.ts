/*
 * Gathers functions, classes and tables of the package modules into a single object, opc, and
 * holds no state of its own. Apart from emit, the entries are the imported values themselves, so
 * code outside gets the very same Writer and Rels classes as the suite. The imports
 * registeredPackage, exportParts and importParts go under the keys package, export and import,
 * words that a module may use as property names but not as variables. Changing a key here changes
 * what embedding code has to call, even if the module behind it stays as it is.
 */
import { alternate, alternates, captureAC } from './alternates.ts';
import { getBox, setBox } from './drawing-box.ts';
import { duplicate, remapGuids } from './duplicate.ts';
import { format, formats, variant } from './formats.ts';
import { type Fragment, fragment, slice } from './fragment.ts';
import { hoistNamespaces } from './hoist-namespaces.ts';
import { Identities } from './identities.ts';
import { identityAttribute } from './identity-attribute.ts';
import { acknowledge, loss, lossState, noticeLosses, pendingLosses, recoverLosses } from './losses.ts';
import { attributes, merge, mergeBag } from './merge.ts';
import { KNOWN_NS, NS } from './namespaces.ts';
import { output } from './output.ts';
import { owner, relative, relsPath, resolve } from './part-names.ts';
import { customProperties, properties } from './properties.ts';
import { relationshipType, Rels } from './relationships.ts';
import { reportFeatures } from './report-features.ts';
import { presetAdjust, schema } from './schema.ts';
import { open, registeredPackage, sourceMissing, subtree } from './source-package.ts';
import { parse, partXML, patch } from './source-text.ts';
import { raw, serialize } from './standalone.ts';
import { strictXML, transitionalXML } from './strict.ts';
import { exportParts, importParts, remapSources } from './transfer.ts';
import { guid } from './unique-id.ts';
import { type EmitOptions, Writer } from './writer.ts';
import { esc } from './xml-tree.ts';

/** The package layer as the pages offer it to whoever embeds them. The suite's own code imports the modules. */
export const opc = {
  NS,
  KNOWN_NS,
  formats,
  schema,
  variant,
  format,
  relationshipType,
  sourceMissing,
  esc,
  parse,
  patch,
  partXML,
  serialize,
  raw,
  relsPath,
  owner,
  resolve,
  relative,
  open,
  package: registeredPackage,
  subtree,
  Rels,
  Writer,
  reportFeatures,
  output,
  // Takes the fragment before the writer, then calls emit as a method of that writer, so the
  // method keeps its receiver. Omitted options arrive there as undefined.
  emit: (copied: Fragment, writer: Writer, part: string, options?: EmitOptions) => writer.emit(copied, part, options),
  export: exportParts,
  import: importParts,
  remapSources,
  loss,
  pendingLosses,
  noticeLosses,
  acknowledge,
  lossState,
  recoverLosses,
  presetAdjust,
  merge,
  mergeBag,
  attributes,
  hoistNamespaces,
  properties,
  customProperties,
  getBox,
  setBox,
  Identities,
  identityAttribute,
  captureAC,
  alternate,
  alternates,
  fragment,
  slice,
  guid,
  remapGuids,
  duplicate,
  transitionalXML,
  strictXML,
};
