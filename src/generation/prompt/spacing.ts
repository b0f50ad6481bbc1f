/** Closes the holes that a cut leaves. */
export function tidyPromptSpacing(text: string): string {
  return text
    .replace(/[ \t]{2,}/g, ' ')
    .replace(/[ \t]*\n[ \t]*/g, '\n')
    .replace(/^\n+/, '')
    .replace(/ +([,，。?!])/g, '$1');
}
