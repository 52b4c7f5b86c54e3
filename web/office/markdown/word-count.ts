/** Han characters, each a word, and words of Latin letters and digits, in which an apostrophe may stand. */
export function countDocWords(text: string): number {
  const plain = text.replace(/<\/?u>/gi, '');
  const han = plain.match(/\p{Script=Han}/gu)?.length ?? 0;
  return han + (plain.match(/[a-z\d]+(?:['’][a-z\d]+)*/gi)?.length ?? 0);
}
