/** Words between quotation marks; straight marks hold on one line. */
export const quotePattern = /“[^”]*”|‘[^’]*’|"[^"\n]*"/g;

/** Edits a text without changing quoted words. */
export function editAroundQuotes(text: string, name: string, edit: (text: string) => string): string {
  const quotes: string[] = [];
  const marked = text.replace(quotePattern, quote => `@@${name}${quotes.push(quote) - 1}@@`);
  const marker = new RegExp(`@@${name}(\\d+)@@`, 'g');
  return edit(marked).replace(marker, (_, index: string) => quotes[Number(index)] ?? '');
}
