/** Estimates the number of tokens: one for each Chinese character, and one for four others. */
export function estimateTokens(text: string): number {
  const signs = text.match(/\p{Script=Han}/gu)?.length ?? 0;
  return Math.ceil(signs + (text.length - signs) / 4);
}

export function formatChatStats(messageCount: number, tokenCount: number): string {
  const tokens =
    tokenCount < 1000 ? String(tokenCount) : `${(tokenCount / 1000).toFixed(1).replace(/\.0$/, '')}K`;
  return `${messageCount} 条 · ${tokens} tok`;
}
