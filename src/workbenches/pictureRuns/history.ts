import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { type RetouchInputs, readRetouchInputs } from './records';

/** A result of the retouch panel, on the canvas or not. */
export interface RetouchHistoryItem {
  nodeId: string;
  image?: string;
  prompt: string;
  status: 'loading' | 'success' | 'error';
  errorMessage?: string;
  createdAt: number;
  data: CanvasNodeData;
  /** Whether the result is on the canvas. */
  inserted: boolean;
  inputs?: RetouchInputs;
}

const textOr = <Other>(value: unknown, other: Other) => (typeof value === 'string' && value ? value : other);

function itemOf({ id, hidden, data: anyData }: CanvasNode): RetouchHistoryItem {
  const data = anyData as CanvasNodeData;
  const { status, loadingStartedAt } = data;
  return {
    nodeId: id,
    image: textOr(data.image, undefined),
    // Without a hint, the run's prompt only describes the marks, and isn't the user's.
    prompt: textOr(data.userHint, data.imageToolRun ? '' : textOr(data.prompt, '')),
    status: status === 'success' || status === 'error' ? status : 'loading',
    errorMessage: textOr(data.errorMessage, undefined),
    createdAt: typeof loadingStartedAt === 'number' ? loadingStartedAt : 0,
    data,
    inserted: !hidden,
    inputs: readRetouchInputs(data),
  };
}

/** The retouch panel's results for a photo, the newest first. */
export const listRetouchHistory = (nodes: readonly CanvasNode[], sourceId: string): RetouchHistoryItem[] =>
  nodes
    .filter(({ data }) => sourceId && data.retouchDraftOf === sourceId)
    .map(itemOf)
    .sort((a, b) => b.createdAt - a.createdAt);
