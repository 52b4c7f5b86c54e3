/* oxlint-disable no-control-regex */

// Text from a model, a tool or a server must not steer the terminal: it could hide or repaint an approval question.

const RESET = '\x1b[0m';
const CONTROLS = /[\x00-\x08\x0b-\x1f\x7f-\x9f]/g;
const MAX_PARAMETER_CHARS = 64;
const MAX_STYLES = 16;

type State = 'text' | 'escape' | 'intermediate' | 'csi' | 'string';

/**
 * Removes escape sequences and control characters, but line feeds and tabs, from a stream that may be cut anywhere.
 * Colours that are kept are switched on and off within each piece, so that none spills into whatever is written next.
 */
export function createSanitizer({ keepColours = false } = {}): (delta: string) => string {
  let state: State = 'text';
  let parameters = '';
  let styles: string[] = [];

  /** Gives the sequence to write for a colour change. */
  function restyle(): string {
    const codes = keepColours ? visibleStyle(parameters) : null;
    if (codes === null) return '';
    const sequence = `\x1b[${codes}m`;
    styles = /^0*$/.test(codes) ? [] : [...styles, sequence].slice(-MAX_STYLES);
    return sequence;
  }

  function step(char: string): string {
    if (char === '\x1b') state = 'escape';
    else if (char === '\n') {
      // Also ends a sequence, so that one left open cannot swallow all that follows.
      state = 'text';
      return char;
    } else if (state === 'string') {
      if (char === '\x07' || char === '\x9c') state = 'text';
    } else if (char === '\x9b' || (state === 'escape' && char === '[')) {
      state = 'csi';
      parameters = '';
    } else if ('\x90\x98\x9d\x9e\x9f'.includes(char) || (state === 'escape' && ']PX^_'.includes(char))) {
      state = 'string';
    } else if (state === 'text' || char < ' ' || char > '~') {
      state = 'text';
      return char.replace(CONTROLS, '');
    } else if (state !== 'csi') {
      state = char <= '/' ? 'intermediate' : 'text';
    } else if (char < '@') {
      if (parameters.length <= MAX_PARAMETER_CHARS) parameters += char;
    } else {
      state = 'text';
      if (char === 'm') return restyle();
    }
    return '';
  }

  return (delta) => {
    const opening = styles.join('');
    let clean = '';
    if (state === 'text' && delta.search(CONTROLS) < 0) clean = delta;
    else for (const char of delta) clean += step(char);
    return clean && opening + clean + (styles.length > 0 ? RESET : '');
  };
}

/** A whole text without escape sequences and control characters. */
export const plainText = (text: string) => createSanitizer()(text);

/** For text that the user must judge: nothing is dropped, and what would steer the terminal is spelled out. */
export function spellOutControls(text: string): string {
  const spelled = (char: string) => `\\x${char.charCodeAt(0).toString(16).padStart(2, '0')}`;
  return text.replaceAll('\r\n', '\n').replace(CONTROLS, spelled);
}

/** Makes what erases the screen below the cursor erase only the rest of its line. Other chunks pass as they are. */
export function downgradeClearScreenDown<Chunk>(chunk: Chunk): Chunk | string {
  return typeof chunk === 'string' ? chunk.replace(/\x1b\[0?J/g, '\x1b[K') : chunk;
}

/** The parameters of a colour sequence without "conceal"; null when nothing is left, or it is none. */
function visibleStyle(parameters: string): string | null {
  if (parameters.length > MAX_PARAMETER_CHARS || !/^[\d;:]*$/.test(parameters)) return null;
  // An 8 among the numbers of a palette or RGB colour is no attribute.
  const attributes = (parameters || '0').match(/[345]8;(?:5;\d+|2;\d+;\d+;\d+)(?![\d:])|[\d:]+/g) ?? [];
  return attributes.filter((attribute) => Number.parseInt(attribute) !== 8).join(';') || null;
}
