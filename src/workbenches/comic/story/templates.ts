import type { ComicProject, ComicTemplateType } from '../records';

/** The project's enabled template of this type; empty when there is none. */
export function findEnabledTemplate(
  { promptTemplates }: Pick<ComicProject, 'promptTemplates'>,
  type: ComicTemplateType,
): string {
  const found = promptTemplates.find(
    template => template.type === type && template.enabled && template.content?.trim(),
  );
  return found?.content.trim() ?? '';
}
