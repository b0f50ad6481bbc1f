import { isUsableText } from '@/common/texts';
import type { CanvasNodeData } from './records';

export interface TemplateProvenance {
  templateId: string;
  templateAuthor?: string;
}

/** The work of the plaza that a node was taken from. */
export function readTemplateProvenance({
  fromTemplate,
  templateId,
  templateAuthor,
}: Pick<CanvasNodeData, 'fromTemplate' | 'templateId' | 'templateAuthor'>): TemplateProvenance | undefined {
  if (fromTemplate !== true || !templateId) return undefined;
  return { templateId, ...(templateAuthor && { templateAuthor }) };
}

/** The works of the plaza whose authors have a share in what a node's recipe makes: its own is among them. */
export function templateIdsOf(data: CanvasNodeData): string[] | undefined {
  const ids = [data.mktTemplateIds, readTemplateProvenance(data)?.templateId].flat().filter(isUsableText);
  return ids.length > 0 ? [...new Set(ids)] : undefined;
}
