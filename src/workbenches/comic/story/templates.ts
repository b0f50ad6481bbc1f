import type { ComicProject, ComicTemplateType } from '../records';

/** The project's own words for this place of a prompt; empty when it has none. */
export function findEnabledTemplate(
  { promptTemplates }: Pick<ComicProject, 'promptTemplates'>,
  type: ComicTemplateType,
): string {
  const found = promptTemplates.find(
    template => template.type === type && template.enabled && template.content.trim(),
  );
  return found?.content.trim() ?? '';
}
