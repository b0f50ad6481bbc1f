import { voiceLinesOf } from '../cast/voiceSegments';
import type { ComicProject } from '../records';

/**
 * The words of the voice-overs, page by page. The file begins with a byte order mark, by which editors on Windows know
 * its encoding.
 */
export function buildVoiceoverText({ meta, pages }: Pick<ComicProject, 'meta' | 'pages'>): string {
  const title = meta.title || meta.sourceText?.slice(0, 20) || 'comic';
  const lines = [`项目：${title}`, ''];
  for (const page of pages) {
    const spoken = voiceLinesOf(page).map(({ label, text }) => `${label}：${text}`);
    lines.push(`第 ${page.pageNo} 页`, ...spoken, '');
  }
  return `\uFEFF${lines.join('\n')}`;
}
