import { isRecord } from '@/common/isRecord';
import { readPlazaChain } from '../chain/checkChain';
import type { RecipeChain } from '../chain/records';
import { fetchRawContent } from './browse';

/** What a work's buyer gets. It is fetched whenever it is needed, and never stored. */
export interface MktGatedContent {
  chain: RecipeChain;
  promptText: string;
  author: string | null;
}

/** Fails with a text for the user when the viewer has no access, or when the work can't be used safely. */
export async function fetchGatedContent(templateId: string): Promise<MktGatedContent> {
  const answer = await fetchRawContent(templateId);
  const content = isRecord(answer) ? answer : {};
  const chain = readPlazaChain(content.chain);
  if (!chain) throw new Error('作品内容不完整或格式异常，暂时无法使用');
  const { prompt_text: text, author_display_name: author } = content;
  return {
    chain,
    promptText: typeof text === 'string' ? text : '',
    author: typeof author === 'string' ? author : null,
  };
}
