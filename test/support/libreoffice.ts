import { execFile } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { basename, extname, join } from 'node:path';
import { promisify } from 'node:util';
import { libreOfficeProfile } from '../../src/features/knowledge/extractors/libreoffice-profile.ts';
import { tempDir } from './home.ts';

const run = promisify(execFile);

/** The Debian packages of LibreOffice and openpyxl belong to this one, whichever `python3` comes first on the path. */
const SYSTEM_PYTHON = '/usr/bin/python3';

async function ownProfile() {
  const home = tempDir();
  return {
    env: { ...process.env, HOME: home, ...(await libreOfficeProfile(join(home, 'profile'))) },
    timeout: 300_000,
  };
}

/**
 * Converts all files in one call, as starting LibreOffice is slow, and gives their new paths in the same order. `format`
 * is an extension, or one with filter options such as `csv:Text - txt - csv (StarCalc):44,34,76`. The files' names
 * without their extensions must differ.
 */
export async function convertOffice(files: readonly string[], format: string): Promise<string[]> {
  const outDir = tempDir();
  const args = ['--headless', '--convert-to', format, '--outdir', outDir, ...files];
  const { stderr } = await run('soffice', args, await ownProfile());
  const extension = `.${format.split(':', 1)[0]}`;
  const written = new Set(readdirSync(outDir));
  return files.map((file) => {
    const name = basename(file, extname(file)) + extension;
    if (!written.has(name)) throw new Error(`LibreOffice did not convert ${file}: ${stderr}`);
    return join(outDir, name);
  });
}

const CONNECT = `
import os, subprocess, sys, time, uno
from com.sun.star.beans import NamedValue, PropertyValue
from com.sun.star.connection import NoConnectException
pipe = 'pipe,name=' + os.path.basename(os.environ['HOME'])
office = subprocess.Popen(['soffice', '--headless', '--accept=' + pipe + ';urp;'])
here = uno.getComponentContext()
resolver = here.ServiceManager.createInstanceWithContext('com.sun.star.bridge.UnoUrlResolver', here)
context = None
while context is None and office.poll() is None:
    try:
        context = resolver.resolve('uno:' + pipe + ';urp;StarOffice.ComponentContext')
    except NoConnectException:
        time.sleep(0.1)
desktop = context.ServiceManager.createInstanceWithContext('com.sun.star.frame.Desktop', context)
def value(name, value):
    return PropertyValue(Name=name, Value=value)
def load(path, *values):
    return desktop.loadComponentFromURL('file://' + path, '_blank', 0, (value('Hidden', True), *values))
`;

/** Runs Python that uses LibreOffice's own objects: `desktop`, `load(path, …)` and `value(name, value)` are there. */
export async function scriptOffice(script: string, args: readonly string[]): Promise<string> {
  const program = `${CONNECT}\ntry:\n${script.replace(/^/gm, '    ')}\nfinally:\n    desktop.terminate()\n    office.wait()`;
  const { stdout } = await run(SYSTEM_PYTHON, ['-c', program, ...args], await ownProfile());
  return stdout;
}

/** Runs Python with the system's libraries, such as openpyxl and python-docx. */
export async function runPython(script: string, args: readonly string[]): Promise<string> {
  const { stdout } = await run(SYSTEM_PYTHON, ['-c', script, ...args], await ownProfile());
  return stdout;
}
