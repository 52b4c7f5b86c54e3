/** A short answer to a question that people have, with the commands that do what it tells of. */
export interface HelpTopic {
  title: string;
  text: string[];
  commands: string[];
  /** In a frame, the page around it has its own way of doing this. */
  ownWindow?: boolean;
}

/** What an app adds to the help that all of them have. */
export interface AppHelp {
  /** What the app is, in a sentence. */
  about: string;
  topics: HelpTopic[];
  /** Keys that belong to no command, and what they do. */
  keys: [key: string, action: string][];
}

export const TOPICS: HelpTopic[] = [
  {
    title: 'Find a command',
    text: [
      'The search above finds a command by what you would call it. A click runs it.',
      'A right click on a text or an object shows what can be done with it.',
    ],
    commands: ['keyboardHelp', 'showAssistant'],
  },
  {
    title: 'Save your work',
    text: [
      'Save writes the document under its own name. Save As writes it under another name or as another kind of file.',
      'While you work, unsaved changes are kept in this browser. If the window is closed by accident, they are offered the next time.',
    ],
    commands: ['save', 'saveAs'],
  },
  {
    title: 'Take back a change',
    text: ['Undo takes back what was done last, step by step. Redo does it again.'],
    commands: ['undo', 'redo'],
  },
  {
    title: 'Find and replace text',
    text: ['The search stays open beside the document, so that you can go on working between two places.'],
    commands: ['find', 'replace', 'goTo'],
  },
  {
    title: 'Check the spelling',
    text: [
      'A misspelt word is underlined while you write. A right click on it shows what may have been meant.',
      'AutoCorrect puts common slips right at once. Undo brings back what you typed.',
    ],
    commands: ['spelling', 'autoCorrect', 'options'],
    ownWindow: true,
  },
  {
    title: 'Print or make a PDF',
    text: ['Both show the document as it looks on the screen.'],
    commands: ['print', 'exportPDF', 'pageSetup'],
  },
  {
    title: 'Change the look or the language',
    text: ['The options hold for all documents of the suite.'],
    commands: ['options'],
    ownWindow: true,
  },
];
