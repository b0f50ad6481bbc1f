import type { CatalogModel } from '@/generation/catalogue/modelCatalog';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import type { ByKind } from '../references/records';

export type ConfigPatch = Partial<GenerationConfig>;

/** The settings of the console, or of a node's card. */
export interface ConfigProps {
  config: GenerationConfig;
  setConfig(patch: ConfigPatch): void;
}

/** The facts that decide which parameters are on offer. */
export interface ParamsContext {
  model: CatalogModel;
  taskType: TaskType | null;
  /** The references that are sent. */
  counts: ByKind<number>;
  /** The length of an applied storyboard, which leaves none to choose. */
  storyboardSeconds?: number;
}

export interface ParamsProps extends ConfigProps {
  ctx: ParamsContext;
}

export interface LabelledValue<Value extends string = string> {
  value: Value;
  label: string;
}
