import type { CanvasNodeData, NodeMode } from '@/canvas/model/records';
import type { MidjourneyResult, StartedTask } from '@/models/contract/generationParams';
import type { ProviderId } from '@/models/contract/modelConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import type { PaidOrder } from '@/models/transport/paidOrder';
import type { FeatureKey } from '@/platform/telemetry/featureKeys';
import type { AudioResult, RunNodeData, UpdateNodeData } from '../records';
import type { ResultOrigin } from '../results/resultHandler';

export type ResultMediaType = 'image' | 'video';

/** The request for one result, routed and ready to be sent. */
export interface DispatchRequest {
  resultId: string;
  actualResultId: string;
  data: RunNodeData;
  mode: NodeMode;
  taskType?: TaskType;
  /** Set when one request answers a fixed number of images. */
  batchImageCount?: number;
  /** The run belongs to a tool, which has chosen its model on purpose: no other takes over from a low-cost one. */
  isToolRun?: boolean;
  /** The edit mask of an image tool. */
  mask?: string;
  /** The reference images in a form that the routed provider can take. */
  apiImages: string[];
  routedProvider: ProviderId;
  routedApiModelId: string;
  /** The routed provider's key, for images and videos. */
  effectiveImageApiKey: string;
  effectiveImageApiEndpoint: string;
  /** The key of the model's key provider, for texts and audio. */
  currentApiKey: string;
  currentApiEndpoint: string;
  /** The order in the book that pays for the request. */
  order: PaidOrder;
}

/** The special-price model that takes over from a low-cost one. */
export interface SpecialPriceRoute {
  specialModelName: string;
  specialApiModelId: string;
}

/**
 * The functions by which a dispatcher changes its node. They also work while the node's project is closed, and have no
 * effect once a newer run owns the node.
 */
export interface DispatchDeps {
  getNodeData(nodeId: string): CanvasNodeData | undefined;
  updateNodeData: UpdateNodeData;
  beginLoadingState(resultId: string): void;
  updateLoadingProgress(nodeId: string, percent: number): void;
  /** Called before anybody waits for the task. From then on only the upstream's own failure ends the order. */
  persistTaskState(resultId: string, taskId: string, task: StartedTask): void;
  /** Fits `onFallback` of `runWithLowCostFallback`. */
  onLowCostFallback(route: SpecialPriceRoute, reason: string, error: unknown): void;
}

export interface DispatchedMedia {
  mediaUrl: string;
  mediaType: ResultMediaType;
  midjourney?: MidjourneyResult;
}

/** A run's result: one medium, the pictures of a batch, a sound or a text. Plain data: it is stored before it shows. */
export type RunResult =
  { media: DispatchedMedia } | { images: string[] } | { sound: AudioResult } | { text: string };

/** Builds the request of the run's mode and sends it. The runner shows what it answers. */
export type DispatchGeneration = (deps: DispatchDeps, request: DispatchRequest) => Promise<RunResult>;

/** The functions that bring a run's result to its node. */
export interface ShowingDeps extends Pick<DispatchDeps, 'updateNodeData'> {
  /** Shows a medium in its node or slot, and stores it. */
  handleTaskResult(
    resultId: string,
    mediaUrl: string,
    mediaType: ResultMediaType,
    origin: ResultOrigin,
  ): Promise<void>;
  /** Stores the audio that the node holds under this address. */
  persistAudioToNode(nodeId: string, url: string): Promise<boolean>;
}

/** A run that a tool has started, and not the console or a card. */
export interface RunTool {
  /** The name under which telemetry counts the run: "tool.relight". */
  featureKey: FeatureKey;
  /** The place in the studio where the run was started. */
  entry: string;
  /**
   * Prepares what only the tool knows (other pictures, a mask, a prompt that a text model writes), hands the changed
   * request to `dispatchGenerationByMode`. Without it the run goes the usual way.
   */
  dispatch?: DispatchGeneration;
  /** Works on the result, also when that arrives after an outage. */
  finish?(result: RunResult): Promise<RunResult>;
  /** Identifies the order, where the node's record is still to be written. */
  wish?: string;
}

/** One result to be made. The record says what, and for which mode and task. */
export interface ResultRun extends Pick<DispatchRequest, 'resultId' | 'data' | 'batchImageCount'> {
  /** The pictures to send. */
  images?: readonly string[];
  tool?: RunTool;
}

/**
 * Carries one result to its end. Answers the medium's address for a slot, and nothing for a node. Rejects after the
 * node has got its error.
 */
export type RunApiTask = (run: ResultRun) => Promise<string | undefined>;
