/** A piece of canvas work without anything that ties it to its project. */
export interface RecipeChain {
  version: 1;
  rootNodeId: string;
  mode: ChainMode;
  /** The result, and what fed it directly. */
  nodes: ChainNode[];
  connections: ChainEdge[];
  assets: ChainAsset[];
}

export type ChainMode = 'TEXT' | 'IMAGE' | 'VIDEO' | 'AUDIO';
export type PlainValue = string | number | boolean | null;

export interface ChainNode {
  id: string;
  /** "prompt" where somebody has shared only a text. */
  type: string;
  mode?: ChainMode;
  /** Relative to the root. */
  position: { x: number; y: number };
  data: ChainNodeData;
}

/** What a result was made with. */
export const recipeFields = [
  'originalPrompt',
  'prompt',
  'prefixPrompt',
  'suffixPrompt',
  'apiModel',
  'apiProvider',
  'seed',
  'aspectRatio',
  'quality',
  'duration',
  'negativePrompt',
] as const;

/** The fields of a node that are copied as they stand. */
export const copiedFields = [
  ...recipeFields,
  'modelName',
  'viewMode',
  'viewModeName',
  'paramsSummary',
] as const;

type CopiedFields = Partial<Record<(typeof copiedFields)[number], PlainValue>>;

export interface ChainNodeData extends CopiedFields {
  name?: PlainValue;
  /** The settings of the run that have no field of their own here. */
  params?: Record<string, PlainValue | PlainValue[]>;
  refImages?: string[];
  references?: ChainReference[];
  output?: ChainOutput;
  /** The plaza's works that a local recipe was made with. */
  fromTemplate?: boolean;
  templateId?: string;
  templateAuthor?: string;
  mktTemplateIds?: string[];
}

export interface ChainReference {
  nodeId?: string;
  role?: string;
  url?: string;
}

export interface ChainOutput {
  image?: string;
  images?: string[];
  video?: string;
  audio?: string;
  thumbnail?: string;
}

export interface ChainEdge {
  source: string;
  target: string;
  sourceHandle?: string | null;
  targetHandle?: string | null;
}

export interface ChainAsset {
  role: 'output' | 'ref';
  nodeId: string;
  cosUrl: string;
  hash?: string;
}

export const maxChainNodes = 30;
