import { createStore, type StoreApi } from 'zustand/vanilla';
import { isSourceEditTask } from '@/canvas/model/newNodeData';
import { isEqual } from '@/canvas/model/plainValues';
import type { NodeMode } from '@/canvas/model/records';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import { clampVideoConfigToModel, getTaskTypeOverride } from '../../rules/modelParams';
import { getCatalogModel } from '../modelCatalog';
import { applySavedModelSettings, buildGenerationConfig } from './buildGenerationConfig';
import { getDefaultGenerationParams, resolveModelParams } from './resolveModelParams';
import { readModelSettings, readToolbarSettings, saveModelSettings } from './savedSettings';
import { ratioFields } from './valuePickers';

export interface ConfigSelection {
  selectedModelId: string;
  activeMode: NodeMode;
  activeTaskType?: TaskType | null;
}

type Patch = Partial<GenerationConfig>;
type Field = keyof GenerationConfig;
export type ConfigUpdate = Patch | ((config: GenerationConfig) => Patch);

/** The settings of the console, or of one node's card. They are valid for the selected model and task at all times. */
export interface GenerationConfigStore {
  /** For `useStore` and `subscribe`. */
  state: StoreApi<{ config: GenerationConfig; configModelId: string }>;
  config(): GenerationConfig;
  /** Follows a change of model, mode or task. `given` holds over what the model remembers: undo, reset and reuse. */
  select(selection: ConfigSelection, given?: Patch): void;
  /** A change by the user, which the model remembers. */
  update(update: ConfigUpdate): void;
  /** A change that the model doesn't remember by itself and that doesn't count as the user's. */
  setConfig(update: ConfigUpdate): void;
  /** A node's own values: used for its runs, never remembered for the model. */
  applyNodeOverrides(patch: Patch): void;
  hasUserEdited(field: Field): boolean;
  forgetUserEdits(): void;
}

const frameTasks: readonly unknown[] = ['IMG2VID', 'FIRST_FRAME', 'FIRST_LAST_FRAME'];

/** These videos take the ratio of their picture. */
function forcesAutoRatio({ selectedModelId: id, activeMode, activeTaskType }: ConfigSelection): boolean {
  if (activeMode !== 'VIDEO') return false;
  if (id.startsWith('MiniMax-Hailuo')) return frameTasks.includes(activeTaskType);
  return id === 'grok-video-3' && activeTaskType === 'IMG2VID';
}

/** A ratio is one choice in two fields. */
function fieldsOf(patch: Patch): Field[] {
  const fields = Object.keys(patch) as Field[];
  return fields.includes('aspectRatioValue') ? [...fields, 'aspectRatio'] : fields;
}

export function createGenerationConfigStore(
  initial: ConfigSelection,
  resolveNodeOverrides: (modelId: string) => Patch = () => ({}),
): GenerationConfigStore {
  let selection = initial;
  const firstOverrides = resolveNodeOverrides(initial.selectedModelId);
  let overridden = new Set(fieldsOf(firstOverrides));
  /** The user's ratio while the task forces "auto". */
  let heldRatio: string | undefined;
  const edited = new Set<Field>();

  const remembered = () => readModelSettings(selection.selectedModelId, selection.activeMode);

  function settle(wanted: GenerationConfig): GenerationConfig {
    const { selectedModelId: modelId, activeMode, activeTaskType } = selection;
    let config: GenerationConfig = resolveModelParams(modelId, activeMode, undefined, wanted);
    if (forcesAutoRatio(selection)) {
      if (config.aspectRatioValue !== 'auto') heldRatio ??= config.aspectRatioValue;
      config = { ...config, ...ratioFields('auto') };
    } else if (heldRatio) {
      if (config.aspectRatioValue === 'auto') config = { ...config, ...ratioFields(heldRatio) };
      heldRatio = undefined;
    }
    if (isSourceEditTask(activeTaskType ?? undefined) && !edited.has('count'))
      config = { ...config, count: 1 };
    return clampVideoConfigToModel(
      config,
      getTaskTypeOverride(getCatalogModel(modelId)?.config, activeTaskType),
    );
  }

  const state = createStore(() => ({
    config: settle(
      buildGenerationConfig({
        ...initial,
        savedSettings: readToolbarSettings(),
        historyEntry: remembered(),
        overrides: firstOverrides,
      }),
    ),
    configModelId: initial.selectedModelId,
  }));
  const config = () => state.getState().config;
  const patched = (update: ConfigUpdate) => ({
    ...config(),
    ...(typeof update === 'function' ? update(config()) : update),
  });

  function show(wanted: GenerationConfig): void {
    const next = { config: settle(wanted), configModelId: selection.selectedModelId };
    if (!isEqual(next, state.getState())) state.setState(next);
  }

  function remember(): void {
    const { selectedModelId: modelId, activeMode } = selection;
    const own: Patch = { ...getDefaultGenerationParams(modelId, activeMode), ...remembered() };
    const beforeOverrides = [...overridden].filter(field => field in own).map(field => [field, own[field]]);
    saveModelSettings(modelId, activeMode, {
      ...config(),
      ...(heldRatio && ratioFields(heldRatio)),
      ...Object.fromEntries(beforeOverrides),
    });
  }

  return {
    state,
    config,
    select(next, given) {
      const { selectedModelId: modelId, activeMode } = next;
      const isOtherModel = modelId !== selection.selectedModelId || activeMode !== selection.activeMode;
      if (isOtherModel) remember();
      selection = next;
      if (!isOtherModel) return show({ ...config(), ...given });
      const overrides = resolveNodeOverrides(modelId);
      overridden = new Set(fieldsOf(overrides));
      heldRatio = undefined;
      const own = applySavedModelSettings(modelId, activeMode, undefined, config(), remembered());
      show({ ...own, ...overrides, ...given });
    },
    update(update) {
      const wanted = patched(update);
      for (const field of fieldsOf(wanted)) {
        if (isEqual(wanted[field], config()[field])) continue;
        for (const changed of fieldsOf({ [field]: wanted[field] })) {
          edited.add(changed);
          overridden.delete(changed);
        }
      }
      show(wanted);
      remember();
    },
    setConfig: update => show(patched(update)),
    applyNodeOverrides(patch) {
      for (const field of fieldsOf(patch)) overridden.add(field);
      show(patched(patch));
    },
    hasUserEdited: field => edited.has(field),
    forgetUserEdits: () => edited.clear(),
  };
}
