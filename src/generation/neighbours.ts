import type { CanvasNodeData } from '@/canvas/model/records';
import { createSeams } from '@/common/seams';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import type { LibraryItem } from '@/storage/library/records';
import type { Counts } from './plan/record';
import type { PromptFavorite } from './plan/records';
import { builtInPromptTables } from './prompt/builtInOptions';
import type { PromptTables } from './prompt/records';
import type { RunResult } from './runner/dispatchContract';

/** The looks that a user can make himself, by their ids. */
export type OwnLooks = Record<'filmFilter' | 'style' | 'viewMode', string>;

/** The meaning of a run's options on this device, and the library that its words may mention. */
export interface RunOptions {
  prompts: PromptTables;
  library: readonly LibraryItem[];
  favorites?: readonly PromptFavorite[];
  functionPromptOf(id: string | undefined): string | undefined;
  /** Names the looks whose words aren't here: deleted, withdrawn, or made on another device. */
  missingLooks(looks: OwnLooks): (keyof OwnLooks)[];
  /** The reason why a run with these looks must wait for their words. */
  describePendingLooks(looks: OwnLooks & { functionPrompt?: string }): string | undefined;
  /** The settings in one line. */
  summarizeParams(run: {
    modelId: string;
    taskType: TaskType | null;
    counts: Counts;
    config: GenerationConfig;
  }): string;
}

/** Functions of later rooms that the generation room needs. None of them may throw. */
export interface GenerationNeighbours {
  /** A run has cost something. */
  refreshCreditsSilently(): void;
  /** A tool's result has come after its run had ended: the node's record tells what the tool would have done to it. */
  finishLateResult(data: CanvasNodeData, result: RunResult): Promise<RunResult>;
  /** Says why a run can't be ordered again from its node, if it was cut off before a tool had stored its pictures. */
  describeLostInputs(data: CanvasNodeData): string | undefined;
  /**
   * Brings the pictures up to date that these nodes draw themselves. Answers what has become of an address that one of them
   * had, or nothing when one can't be drawn, which the user has read: the older picture isn't what he means. Who only looks
   * asks quietly.
   */
  drawPictures(
    nodeIds: readonly string[],
    options?: { isQuiet?: boolean },
  ): Promise<((address: string, nodeId?: string) => string) | undefined>;
  readRunOptions(): RunOptions;
}

const nobody: GenerationNeighbours = {
  refreshCreditsSilently: () => {},
  finishLateResult: async (_, result) => result,
  describeLostInputs: () => undefined,
  drawPictures: async () => address => address,
  readRunOptions: () => ({
    prompts: builtInPromptTables,
    library: [],
    functionPromptOf: () => undefined,
    missingLooks: () => [],
    describePendingLooks: () => undefined,
    summarizeParams: () => '',
  }),
};

export const { neighbours, connect: connectGenerationNeighbours } = createSeams('generation', nobody);
