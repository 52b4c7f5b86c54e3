/** What each kind of document can be saved as: the type, which is the file's extension, and its name. */
export const OFFICE_SAVE_TYPES = {
  word: [
    ['docx', 'Document (*.docx)'],
    ['docm', 'Document with macros (*.docm)'],
    ['dotx', 'Template (*.dotx)'],
    ['pdf', 'PDF (*.pdf)'],
    ['rtf', 'Rich text (*.rtf)'],
    ['html', 'Web page (*.html)'],
    ['txt', 'Plain text (*.txt)'],
    ['md', 'Markdown (*.md)'],
    ['zip', 'Markdown with pictures (*.zip)'],
  ],
  xlsx: [
    ['xlsx', 'Workbook (*.xlsx)'],
    ['xlsm', 'Workbook with macros (*.xlsm)'],
    ['xltx', 'Template (*.xltx)'],
    ['csv', 'Values with commas (*.csv)'],
    ['tsv', 'Values with tabs (*.tsv)'],
    ['xmlss', 'XML spreadsheet 2003 (*.xml)'],
    ['html', 'Web page (*.htm)'],
  ],
  pptx: [
    ['pptx', 'Presentation (*.pptx)'],
    ['pptm', 'Presentation with macros (*.pptm)'],
    ['ppsx', 'Slide show (*.ppsx)'],
    ['potx', 'Template (*.potx)'],
    ['pdf', 'PDF (*.pdf)'],
  ],
} as const satisfies Record<string, readonly (readonly [type: string, name: string])[]>;
