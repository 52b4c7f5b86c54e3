import { configureOffice, type OfficeConfig } from './config.ts';
import { officeLib } from './libraries.ts';

export interface OfficePackOptions {
  base?: string;
  host?: Omit<OfficeConfig, 'base'>;
}

/** The one object through which the shell reaches the office pack, which is built apart from it. */
export function createOfficeComponents({ base = 'lib/ostrel-office/', host = {} }: OfficePackOptions = {}) {
  configureOffice({ base, icon: host.icon, loadCss: host.loadCss });
  return { lib: officeLib };
}
