import type { CanvasConnection, CanvasNode } from '@/canvas/model/records';
import type { RecipeRequest } from '../saving/records';

export const RECIPE_CATEGORIES: readonly string[] = ['人物', '场景', '物品', '其他'];

export const recipeModeLabels = { image: '图片', video: '视频', audio: '音频', prompt: '提示词' };

/** What the library reads of a saved chain of nodes. It hands the chain on whole. */
export interface RecipeChain {
  rootNodeId: string;
  nodes: readonly { id: string; data?: Record<string, unknown> }[];
  assets?: readonly { cosUrl?: string; role?: string; nodeId?: string }[];
}

interface RecipeFields {
  id: string;
  name: string;
  pinyinPrefix: string;
  timestamp: number;
  category: string;
  mode: keyof typeof recipeModeLabels;
  coverUrl: string | null;
  paramsSummary: string | null;
}

/** A bookmark of a plaza work: its chain is fetched at each use. */
export interface RecipeRecord extends RecipeFields {
  templateId: string;
  listingKind?: string;
  /** The plaza has answered that the work is gone. */
  invalid?: { reason: string; at: number };
}

export interface LocalRecipe extends RecipeFields {
  source: 'local';
  /** Earlier versions kept it here. It lies in the database. */
  chain?: RecipeChain;
  provenance?: { templateId: string; templateAuthor?: string };
}

export type Recipe = RecipeRecord | LocalRecipe;

export const isLocalRecipe = (recipe: Recipe): recipe is LocalRecipe =>
  'source' in recipe && recipe.source === 'local';

/** Announces each of its changes with `orvex_asset_recipes_changed`. */
export interface RecipeStore {
  list(): readonly Recipe[];
  /** Answers nothing for a recipe whose chain is gone. */
  loadChain(recipe: LocalRecipe): Promise<RecipeChain | undefined>;
  rename(id: string, name: string, pinyinPrefix: string): void;
  setCategory(ids: readonly string[], category: string): void;
  markInvalid(id: string, reason: string): void;
  clearInvalid(id: string): void;
  remove(ids: readonly string[]): void;
}

export interface LocalRecipeRequest extends RecipeRequest {
  nodeId: string;
  nodes: readonly CanvasNode[];
  connections: readonly CanvasConnection[];
  /** Without what feeds the node. */
  rootOnly: boolean;
}

/** What the marketplace, whose format a chain is, does for the library. */
export interface RecipeServices {
  recipeStore: RecipeStore;
  /** Answers a validated chain. A work that is gone fails with the code "NOT_FOUND" or "NOT_ENTITLED". */
  fetchTemplateChain(templateId: string): Promise<{ chain: RecipeChain; author: string | null }>;
  onInstantiateTemplate?(chain: RecipeChain, author: string | null, templateId: string | null): unknown;
  canSaveAsRecipe(node: CanvasNode): boolean;
  saveNodeAsLocalRecipe(request: LocalRecipeRequest): Promise<unknown>;
}
