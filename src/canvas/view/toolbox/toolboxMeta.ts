import type { ToolboxMeta } from '@/storage/collections/toolboxStore';

export const toolboxLimits = { name: 30, description: 100, notes: 500, tag: 12, tags: 8 } as const;

export const emptyToolboxMeta: ToolboxMeta = { name: '', description: '', notes: '', tags: [] };

function findFault({ name, description, notes, tags }: ToolboxMeta): string | undefined {
  if (!name) return '请填写名称';
  if (name.length > toolboxLimits.name) return `名称不能超过 ${toolboxLimits.name} 字`;
  if (description.length > toolboxLimits.description) return `描述不能超过 ${toolboxLimits.description} 字`;
  if (notes.length > toolboxLimits.notes) return `备注不能超过 ${toolboxLimits.notes} 字`;
  if (tags.some(tag => tag.length > toolboxLimits.tag)) return `每个标签不能超过 ${toolboxLimits.tag} 字`;
  return tags.length > toolboxLimits.tags ? `标签最多 ${toolboxLimits.tags} 个` : undefined;
}

/** The cover is no part of the answer: it is chosen apart. */
export function validateToolboxMeta(given: ToolboxMeta): { meta: ToolboxMeta; error?: string } {
  const meta = {
    name: given.name.trim(),
    description: given.description.trim(),
    notes: given.notes.trim(),
    tags: [...new Set(given.tags.map(tag => tag.trim()).filter(Boolean))],
  };
  return { meta, error: findFault(meta) };
}
