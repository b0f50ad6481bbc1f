/** The text of a report: headings in brackets, each with its content. Those without any are left out. */
export const reportSections = (sections: readonly [heading: string, content: string | undefined][]): string =>
  sections
    .flatMap(([heading, content]) => (content?.trim() ? `【${heading}】\n${content.trim()}` : []))
    .join('\n\n');
