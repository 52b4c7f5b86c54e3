const TEXTS = {
  en: {
    title: 'The file has changed',
    question:
      '“{name}” was changed after you opened it. Write your version over the changes, or load them and drop yours?',
    overwrite: 'Overwrite',
    load: 'Load Changes',
    cancel: 'Cancel',
  },
  'zh-CN': {
    title: '文件已被更改',
    question: '“{name}”在你打开后被更改过。要用你的版本覆盖这些更改，还是放弃你的版本并载入更改？',
    overwrite: '覆盖',
    load: '载入更改',
    cancel: '取消',
  },
};

interface Button {
  id: string;
  label: string;
  primary?: boolean;
}

/** As the app API offers it. */
export type Choose = (message: string, buttons: Button[], options: { title: string }) => Promise<string>;

/** Asks what becomes of a file that somebody else has written since it was opened here. */
export async function askAboutChange(
  choose: Choose,
  path: string,
  lang: string,
): Promise<'overwrite' | 'load' | 'keep'> {
  const texts = TEXTS[lang.startsWith('zh') ? 'zh-CN' : 'en'];
  const buttons = [
    { id: 'cancel', label: texts.cancel },
    { id: 'load', label: texts.load },
    { id: 'overwrite', label: texts.overwrite, primary: true },
  ];
  const name = path.slice(path.lastIndexOf('/') + 1);
  // A function, as a name may hold what means something in a replacement.
  const choice = await choose(
    texts.question.replace('{name}', () => name),
    buttons,
    { title: texts.title },
  );
  return choice === 'load' || choice === 'overwrite' ? choice : 'keep';
}
