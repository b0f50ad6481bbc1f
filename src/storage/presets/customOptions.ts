import { settingsKeys } from '@/common/settings';
import { createSettingsList, withItem, writeOrTell } from '../settingsList';

/** A prompt preset that the user made: a film filter, a style, a view. */
export interface CustomOption {
  id: string;
  category: string;
  name: string;
  description: string;
  /** What the preset adds to the prompt. */
  prompt: string;
  createdAt: number;
  updatedAt: number;
  /** The template that it was made from. */
  sourceTemplateId?: string;
  coverUrl?: string;
  /** The preset's template on the market, once it was shared. */
  sharedTemplateId?: string;
  uploadedCover?: unknown;
}

export type CustomOptionTexts = Pick<CustomOption, 'name' | 'description' | 'prompt'> & { coverUrl?: string };

const trimmed = ({ name, description, prompt }: CustomOptionTexts) => ({
  name: name.trim(),
  description: description.trim(),
  prompt: prompt.trim(),
});

export function createCustomOptionsManager() {
  const stored = createSettingsList<CustomOption>(settingsKeys.customOptions);
  /** For look-ups while a prompt is built. */
  let known: CustomOption[] = [];

  function readCurrent() {
    known = stored.read();
    return known;
  }

  function writeAll(options: CustomOption[]) {
    writeOrTell(stored, options);
    known = options;
  }

  async function save(option: CustomOption) {
    writeAll(withItem(stored.read(), option));
    return option;
  }

  async function patch(id: string, fields: Partial<CustomOption>) {
    writeAll(stored.read().map(option => (option.id === id ? { ...option, ...fields } : option)));
  }

  function mapOf(category: string, field: 'prompt' | 'name' | 'sourceTemplateId'): Record<string, string> {
    const options = known.filter(option => option.category === category);
    return Object.fromEntries(options.map(option => [option.id, option[field] ?? '']));
  }

  return {
    /** The maps below are empty until this or a list was asked for. */
    hydrate: async () => void readCurrent(),
    list: async (category: string) => readCurrent().filter(option => option.category === category),
    save,

    create(given: CustomOptionTexts & { category: string; sourceTemplateId?: string }) {
      const { category, sourceTemplateId, coverUrl, ...texts } = given;
      const now = Date.now();
      return save({
        id: `custom-preset-${now}`,
        category,
        ...trimmed(texts),
        createdAt: now,
        updatedAt: now,
        ...(sourceTemplateId && { sourceTemplateId }),
        ...(coverUrl && { coverUrl }),
      });
    },

    /** An empty `coverUrl` removes the cover, a missing one keeps it. */
    update(option: CustomOption, { coverUrl, ...texts }: CustomOptionTexts) {
      const current = stored.read().find(({ id }) => id === option.id) ?? option;
      const cover = coverUrl === undefined ? {} : { coverUrl };
      return save({ ...current, ...trimmed(texts), ...cover, updatedAt: Date.now() });
    },

    remove: async (id: string) => writeAll(stored.read().filter(option => option.id !== id)),
    markShared: (id: string, sharedTemplateId: string) => patch(id, { sharedTemplateId }),
    markUploadedCover: (id: string, uploadedCover: unknown) => patch(id, { uploadedCover }),

    getPromptMapSync: (category: string) => mapOf(category, 'prompt'),
    getNameMapSync: (category: string) => mapOf(category, 'name'),
    getTemplateIdMapSync: (category: string) =>
      Object.fromEntries(Object.entries(mapOf(category, 'sourceTemplateId')).filter(([, id]) => id)),

    readAll: stored.read,
    writeAll,
  };
}

export type CustomOptionsManager = ReturnType<typeof createCustomOptionsManager>;
