import type { ComicPatch } from '../../project/patch';
import type { ComicProject, ComicPromptTemplate, ComicTemplateType } from '../../records';

export const templateTypes: readonly { value: ComicTemplateType; label: string }[] = [
  { value: 'novel_system_short', label: '短篇推理系统' },
  { value: 'novel_system_long', label: '长篇推理系统' },
  { value: 'novel_user', label: '故事输入前缀' },
  { value: 'image_system', label: '生图系统规则' },
  { value: 'image_prefix', label: '生图画风前缀' },
  { value: 'image_suffix', label: '生图质量后缀' },
];

export const templateTypeLabel = (type: ComicTemplateType): string =>
  templateTypes.find(({ value }) => value === type)?.label ?? type;

export function newTemplate(): ComicPromptTemplate {
  const now = Date.now();
  return {
    id: `tpl_${now.toString(36)}`,
    type: 'image_prefix',
    name: '新模板',
    content: '',
    enabled: false,
    createdAt: now,
    updatedAt: now,
  };
}

type Templates = Pick<ComicProject, 'promptTemplates'>;

/** Turns a template on or off. At most one template of each type is enabled. */
export const toggleTemplate = (
  { promptTemplates }: Templates,
  { id, type, enabled }: ComicPromptTemplate,
): ComicPatch => ({
  promptTemplates: promptTemplates.map(template =>
    template.type === type ? { ...template, enabled: template.id === id && !enabled } : template,
  ),
});

/**
 * Stores an edited template. An enabled template that changes its type replaces the enabled one of the new type.
 * Whether it is enabled is read from the comic, as that may have changed during the edit.
 */
export function saveTemplate({ promptTemplates }: Templates, template: ComicPromptTemplate): ComicPatch {
  const { enabled } = promptTemplates.find(({ id }) => id === template.id) ?? template;
  const others = promptTemplates.filter(({ id }) => id !== template.id);
  const isReplaced = ({ type }: ComicPromptTemplate) => enabled && type === template.type;
  return {
    promptTemplates: [
      ...others.map(other => (isReplaced(other) ? { ...other, enabled: false } : other)),
      { ...template, enabled, updatedAt: Date.now() },
    ],
  };
}
