/**
 * Colours of the figure as hex strings under short names, with the outline's colour and a helper
 * that writes it into SVG stroke attributes.
 */
export const scoutPalette = {
  tan: '#e2a163',
  tanD: '#c98243',
  tanL: '#f3c590',
  white: '#fffaf1',
  whiteD: '#ddd0bf',
  black: '#51423f',
  ear: '#a7683c',
  earD: '#854c2b',
  earL: '#c58a58',
  iris: '#7d4a22',
  pupil: '#22150f',
  pip: '#9a5c2d',
  nose: '#332625',
  mouth: '#7e2f35',
  tongue: '#f28f93',
  tongueD: '#d76d76',
  pad: '#dc928d',
  tag: '#f4c63c',
  tagD: '#a8741a',
  collar: '#cb3a41',
  collarL: '#ffd3bd',
};

/**
 * Goes unescaped into the quoted stroke attribute, so it must not contain a double quote.
 */
export const outlineColour = '#3b2a25';

/** Outlines of the figure itself, which grow and shrink with it. */
export const outlineAttrs = (width = 2.3): string =>
  `stroke="${outlineColour}" stroke-width="${width}" stroke-linejoin="round" stroke-linecap="round"`;
