// The DOCX writer that the export of Markdown documents drives.
export * from 'docx';
