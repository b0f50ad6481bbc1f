/** The three lists that hold a choice: the field that it sets, which is also the category of its custom presets. */
export const presetFields = { filter: 'filmFilter', style: 'style', function: 'viewMode' } as const;

export type PresetModule = keyof typeof presetFields;

export const presetModules = Object.keys(presetFields) as PresetModule[];

/** A list of the feature row. Its id is also the slug of the plaza's prompts of that kind. */
export type DockModule = PresetModule | 'composition' | 'camera';

export const dockModules: readonly DockModule[] = ['style', 'function', 'filter', 'composition', 'camera'];

export const moduleLabels: Record<DockModule, string> = {
  style: '风格',
  function: '功能',
  filter: '滤镜',
  composition: '构图',
  camera: '运镜',
};

/** The text of a module's button. "运镜" alone is the movement designer's. */
export const dockModuleLabel = (module: DockModule): string =>
  module === 'camera' ? '运镜库' : moduleLabels[module];

export const isPresetModule = (value: unknown): value is PresetModule =>
  presetModules.some(module => module === value);

export const dockModuleOfSlug = (slug: unknown): DockModule | undefined =>
  dockModules.find(module => module === slug);

export const isEmptyPresetId = (id: string): boolean => id === '' || id === 'none';
