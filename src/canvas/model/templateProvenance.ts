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
