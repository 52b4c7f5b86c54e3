/*
 * Checks that leaving out pivot caches keeps the source text of the remaining entries.
 */
import { expect, test } from 'vitest';
import { NS } from '../../suite/package/namespaces.ts';
import { buildPackage } from '../../suite/package/source-package.ts';
import { encode } from '../../suite/package/zip.ts';
import { Workbook } from '../model/workbook.ts';
import { pivotCaches } from './pivot-caches.ts';

/**
 * The odd spacing shows whether entries are copied as they stand, since XML written afresh would
 * hardly repeat it. The ids have gaps, so that an id can't pass for a position.
 */
const ENTRIES = [2, 3, 5, 8].map((id) => `<x:pivotCache  r:id = "rId${id}" cacheId="${id}"/>`);
const MAIN = `<x:workbook xmlns:x="${NS.s}" xmlns:r="${NS.rel}"><x:pivotCaches>${ENTRIES.join(' ')}</x:pivotCaches></x:workbook>`;

// Omitting 2 and 5 leaves 3 and 8, at positions 1 and 3. Undefined means unchanged, and an empty
// array means that no entry is left.
test.each([
  [[], undefined],
  [[2, 5], `<x:pivotCaches>${ENTRIES[1]}${ENTRIES[3]}</x:pivotCaches>`],
  [[2, 3, 5, 8], []],
])('without the caches %j the list is %j', (omitted, expected) => {
  const rels = `<Relationships xmlns="${NS.pkg}"><Relationship Id="rId1" Type="${NS.rel}/officeDocument" Target="main.xml"/></Relationships>`;
  const pkg = buildPackage(
    new Map([
      ['_rels/.rels', encode(rels)],
      ['main.xml', encode(MAIN)],
    ]),
  );
  const written = pivotCaches(new Workbook({ pkg }), pkg.xml('main.xml')!, { pivotOmitted: new Set(omitted) });
  // The entries were joined with spaces, which may remain where one was taken out.
  expect(typeof written === 'string' ? written.replaceAll(/>\s+</g, '><') : written).toEqual(expected);
});
