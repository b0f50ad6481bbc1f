import { isRecord } from '@/common/isRecord';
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

export interface CustomOptionsManager {
  /** The maps below are empty until this or a list was asked for. */
  hydrate(): Promise<void>;
  list(category: string): Promise<CustomOption[]>;
  save(option: CustomOption): Promise<CustomOption>;
  create(option: CustomOptionTexts & { category: string; sourceTemplateId?: string }): Promise<CustomOption>;
  /** An empty `coverUrl` removes the cover, a missing one keeps it. */
  update(option: CustomOption, texts: CustomOptionTexts): Promise<CustomOption>;
  remove(id: string): Promise<void>;
  markShared(id: string, sharedTemplateId: string): Promise<void>;
  markUploadedCover(id: string, uploadedCover: unknown): Promise<void>;
  getPromptMapSync(category: string): Record<string, string>;
  getNameMapSync(category: string): Record<string, string>;
  getTemplateIdMapSync(category: string): Record<string, string>;
  readAll(): CustomOption[];
  writeAll(options: CustomOption[]): void;
}

const isCustomOption = (value: unknown): value is CustomOption =>
  isRecord(value) && typeof value.id === 'string';

const trimmed = ({ name, description, prompt }: CustomOptionTexts) => ({
  name: name.trim(),
  description: description.trim(),
  prompt: prompt.trim(),
});

export function createCustomOptionsManager(): CustomOptionsManager {
  const stored = createSettingsList(settingsKeys.customOptions, isCustomOption);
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
    hydrate: async () => void readCurrent(),
    list: async category => readCurrent().filter(option => option.category === category),
    save,

    create({ category, sourceTemplateId, coverUrl, ...texts }) {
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

    update(option, { coverUrl, ...texts }) {
      const current = stored.read().find(({ id }) => id === option.id) ?? option;
      const cover = coverUrl === undefined ? {} : { coverUrl };
      return save({ ...current, ...trimmed(texts), ...cover, updatedAt: Date.now() });
    },

    remove: async id => writeAll(stored.read().filter(option => option.id !== id)),
    markShared: (id, sharedTemplateId) => patch(id, { sharedTemplateId }),
    markUploadedCover: (id, uploadedCover) => patch(id, { uploadedCover }),

    getPromptMapSync: category => mapOf(category, 'prompt'),
    getNameMapSync: category => mapOf(category, 'name'),
    getTemplateIdMapSync: category =>
      Object.fromEntries(Object.entries(mapOf(category, 'sourceTemplateId')).filter(([, id]) => id)),

    readAll: stored.read,
    writeAll,
  };
}
