import { followHeads } from '../data/tables.ts';
import { createCalculator } from '../formula/calculator.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import { keepArraysWhole } from '../model/whole-arrays.ts';
import type { Workbook } from '../model/workbook.ts';
import { newPackage } from '../write/new-workbook.ts';
import { type ReadOptions, readWorkbook } from './workbook.ts';

/** Connects a workbook that was just read with what works out its formulas, and with what follows from changes. */
export function calculated(wb: Workbook): Workbook {
  wb.history.complete = (changed) => {
    keepArraysWhole(changed);
    followHeads(changed);
  };
  wb.calculator = createCalculator(wb);
  return wb;
}

export function openWorkbook(pkg: SourcePackage, options: ReadOptions): Workbook {
  return calculated(readWorkbook(pkg, options));
}

export const newWorkbook = (options: ReadOptions): Workbook => {
  const wb = openWorkbook(newPackage(), options);
  wb.untitled = true;
  return wb;
};
