import { accessSync, constants, existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * What the tests need of the machine. Each is found as one of `commands` on the path, or as `file`, and comes with
 * the Debian `packages`.
 *
 * @satisfies {Record<string, { commands?: string[], file?: string, packages: string[] }>}
 */
export const SYSTEM_PROGRAMS = {
  chromium: { commands: ['chromium', 'chromium-browser', 'google-chrome'], packages: ['chromium'] },
  headlessShell: { commands: ['chromium-headless-shell'], packages: ['chromium-headless-shell'] },
  bwrap: { commands: ['bwrap'], packages: ['bubblewrap'] },
  rg: { commands: ['rg'], packages: ['ripgrep'] },
  ffmpeg: { commands: ['ffmpeg'], packages: ['ffmpeg'] },
  cjkFonts: { file: '/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc', packages: ['fonts-noto-cjk'] },
  ps: { commands: ['ps'], packages: ['procps'] },
  openssl: { commands: ['openssl'], packages: ['openssl'] },
  poppler: { commands: ['pdftoppm'], packages: ['poppler-utils'] },
  tesseract: { commands: ['tesseract'], packages: ['tesseract-ocr', 'tesseract-ocr-eng'] },
  pandoc: { commands: ['pandoc'], packages: ['pandoc'] },
  xvfb: { commands: ['Xvfb'], packages: ['xvfb'] },
  dbus: { commands: ['dbus-daemon'], packages: ['dbus'] },
  atspi: { file: '/usr/lib/python3/dist-packages/pyatspi', packages: ['python3-pyatspi', 'gir1.2-gtk-3.0'] },
  zenity: { commands: ['zenity'], packages: ['zenity'] },
  zip: { commands: ['zip'], packages: ['zip'] },
  unzip: { commands: ['unzip'], packages: ['unzip'] },
  zsh: { commands: ['zsh'], packages: ['zsh'] },
  soffice: {
    commands: ['soffice'],
    packages: ['libreoffice-writer-nogui', 'libreoffice-calc-nogui', 'libreoffice-impress-nogui', 'python3-uno'],
  },
  pythonDocx: { file: '/usr/lib/python3/dist-packages/docx', packages: ['python3-docx'] },
  openpyxl: { file: '/usr/lib/python3/dist-packages/openpyxl', packages: ['python3-openpyxl'] },
  xlsxwriter: { file: '/usr/lib/python3/dist-packages/xlsxwriter', packages: ['python3-xlsxwriter'] },
  liberationFonts: { file: '/usr/share/fonts/truetype/liberation2', packages: ['fonts-liberation2'] },
  carlitoFont: {
    file: '/usr/share/fonts/truetype/crosextra/Carlito-Regular.ttf',
    packages: ['fonts-crosextra-carlito'],
  },
  caladeaFont: {
    file: '/usr/share/fonts/truetype/crosextra/Caladea-Regular.ttf',
    packages: ['fonts-crosextra-caladea'],
  },
};

/**
 * The path of a system program, or undefined when the machine lacks it.
 *
 * @param {keyof typeof SYSTEM_PROGRAMS} name
 * @returns {string | undefined}
 */
export function findSystemProgram(name) {
  const program = SYSTEM_PROGRAMS[name];
  if ('file' in program) return existsSync(program.file) ? program.file : undefined;
  const folders = (process.env.PATH ?? '').split(delimiter);
  return program.commands.flatMap((command) => folders.map((folder) => join(folder, command))).find(isExecutable);
}

/** @param {string} path */
function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
