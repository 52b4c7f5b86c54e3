/**
 * Sorts command ids into the pose that each one calls for and into a set of saving commands, both
 * built once when the module loads.
 */
const SAVING = 'save saveAs saveWeb exportPDF exportCSV';

/** What he does when the user does something. */
const POSES: Readonly<Record<string, string>> = {
  Print: 'print printQuick printPreview',
  Fetch: 'open slidesFromFiles insertFile importText',
  Searching: 'find replace goTo goToSpecial fileSearch research thesaurus',
  CheckingSomething:
    'spelling errorChecking wordCount compareDocs evaluateFormula tracePrecedents traceDependents traceError circleInvalid',
  SendMail: 'sendMail',
  Writing: 'insertComment insertFootnote insertFootnoteNow insertEndnoteNow speakerNotes',
  EmptyTrash: 'deleteSlide deleteSheet deleteAllComments clearAll',
  GetArtsy:
    'insertPicture insertClipArt insertWordArt insertDiagram insertChart photoAlbum insertMedia slideDesign background themeDlg',
  GetTechy:
    'autoSum insertFunction formulaDlg insertField macros calcNow calcSheet goalSeek scenarios pivotTable dataTable subtotals consolidate',
  GetWizardy: 'mailMerge letterWizard envelopes chartWizard autoSummarize autoFormat tableAutoFormat animSchemes',
};

/**
 * Turns the table inside out: the Print row gives print, printQuick and printPreview, each leading
 * to 'Print'. Ids are parted by exactly one space, and an id in two rows would keep the later
 * pose.
 */
export const commandPoses: ReadonlyMap<string, string> = new Map(
  Object.entries(POSES).flatMap(([pose, ids]) => ids.split(' ').map((id) => [id, pose] as const)),
);

export const saveCommands: ReadonlySet<string> = new Set(SAVING.split(' '));
