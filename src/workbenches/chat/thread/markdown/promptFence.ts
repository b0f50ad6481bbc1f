/** The title of a prompt: what stands behind the language where its fence opens, with or without a name and quotes. */
export const parsePromptFenceTitle = (meta = ''): string =>
  meta
    .trim()
    .replace(/^(?:title|标题)\s*[=:：]\s*/i, '')
    .replace(/^["'“「](.*)["'”」]$/, '$1')
    .trim();
