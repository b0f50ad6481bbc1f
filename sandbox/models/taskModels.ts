import type { z } from 'zod';
import { imageTaskModels } from './imageTaskModels';
import { videoTaskModels } from './videoTaskModels';

export interface TaskModel {
  categories: readonly string[];
  /** The model's own rules beside the fields that all share: value ranges, and required parameters in `extra`. */
  body?: z.ZodType;
}

/**
 * The upstream models of the task API, by their upstream names. A name that isn't here is refused, as the gateway
 * refuses it.
 */
export const taskModels: Record<string, TaskModel> = { ...videoTaskModels, ...imageTaskModels };
