/**
 * Reads a prompt's title from the text behind the language of its code fence, with or without a field name and quotes.
 */
export const parsePromptFenceTitle = (meta = ''): string =>
  meta
    .trim()
    .replace(/^(?:title|标题)\s*[=:：]\s*/i, '')
    .replace(/^["'“「](.*)["'”」]$/, '$1')
    .trim();
