/*
 * Turns a blank form, a stored preset or a plaza favourite into one draft shape for the editor,
 * and later stores what the user entered. The draft's `preset` decides whether saving updates or
 * creates; `mode` isn't consulted there.
 */
import type { CustomOption, CustomOptionTexts } from '@/storage/presets/customOptions';
import { customOptionsManager } from '@/storage/services';
import type { PlazaFavorite } from '../plaza';
import { bumpCustomOptions } from '../sources/optionSources';

export type PresetTexts = Omit<CustomOptionTexts, 'coverUrl'>;

/** The content with which the preset editor opens. */
export interface PresetDraft {
  mode: 'create' | 'edit' | 'import';
  values: CustomOptionTexts;
  /** The preset that is edited. */
  preset?: CustomOption;
  /** The plaza template that is imported. */
  sourceTemplateId?: string;
}

export const emptyDraft: PresetDraft = { mode: 'create', values: { name: '', description: '', prompt: '' } };

export function draftOfPreset(preset: CustomOption): PresetDraft {
  const { name, description, prompt, coverUrl } = preset;
  return { mode: 'edit', preset, values: { name, description, prompt, coverUrl } };
}

export const draftOfFavorite = ({ title, prompt, template_id }: PlazaFavorite): PresetDraft => ({
  mode: 'import',
  values: { name: title, description: '', prompt: prompt ?? '' },
  sourceTemplateId: template_id ?? undefined,
});

export async function saveDraft(
  { preset, sourceTemplateId }: PresetDraft,
  category: string,
  values: CustomOptionTexts,
): Promise<CustomOption> {
  // Only a new preset is given `category` and `sourceTemplateId`; an update passes on the entered
  // values alone.
  const saved = await (preset
    ? customOptionsManager.update(preset, values)
    : customOptionsManager.create({ ...values, category, sourceTemplateId }));
  // Runs after the storing has succeeded, and the caller gets the preset once it has settled. A
  // failed save skips it and rejects.
  await bumpCustomOptions();
  return saved;
}
