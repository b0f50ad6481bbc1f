import { isRecord } from '@/common/isRecord';
import { isText } from '@/common/texts';
import type { PollType } from '@/models/contract/generationParams';
import type { StoredTask } from '@/models/tasks/storedTask';
import type { AvatarLineage, RestyleKind } from '../records';

export interface PortraitParams {
  /** The internal id of an image model. */
  model: string;
  /** "9:16". */
  ratio: string;
  /** How many pictures. */
  count: number;
  /** Absent for the usual one. */
  resolution?: string;
  /** All three absent for anybody. */
  age?: string;
  gender?: 'female' | 'male';
  region?: string;
}

/** A picture that was ordered as a task: whoever finds one asks for it, and orders nothing again. */
export interface PortraitTask extends StoredTask {
  pollType: PollType;
  /** The gateway's name for the model. */
  model: string;
}

/** One picture of a batch: empty while it is drawn, then with an address, or with the reason why there is none. */
export interface PortraitCell {
  url?: string;
  /** The user's text. Beside a task it says why the picture isn't here yet. */
  error?: string;
  task?: PortraitTask;
  /** The address is the gateway's, which may end, or a file of this device: it gets a lasting one when it is used. */
  isUnhosted?: true;
}

/** The pictures of one order of portraits. */
export interface PortraitBatch {
  id: string;
  createdAt: number;
  /** "restyle": a new look for a digital human that exists. */
  kind: 'compose' | 'restyle';
  /** The user's own words. */
  prompt: string;
  params: PortraitParams;
  images: readonly PortraitCell[];
  refUrl?: string;
  sourceAvatarId?: string;
  restyleKinds?: RestyleKind[];
}

/** A portrait that the user has kept under a name. */
export interface StudioImage {
  id: string;
  name: string;
  /** Public. */
  url: string;
  createdAt: number;
  gender?: string;
  batchId?: string;
}

/** The digital human that is to get a new look, and what of it may change. */
export interface RestyleOrigin {
  sourceAvatarId: string;
  kinds: RestyleKind[];
}

/** What the studio's form holds. */
export interface PortraitForm {
  description: string;
  /** Public. */
  refUrl?: string;
  params: PortraitParams;
  restyle?: RestyleOrigin;
}

export interface PortraitRequest extends Pick<PortraitBatch, 'kind' | 'params' | 'refUrl'> {
  description: string;
  sourceAvatarId?: string;
  restyleKinds?: RestyleKind[];
}

/** What the form for a new digital human starts from. */
export interface AvatarPreset {
  imageUrl: string;
  name?: string;
  voiceId?: string;
  driver?: string;
  motion?: string;
  lineage?: AvatarLineage;
}

/** Where a run of the studio ended before it began. */
export type StartOutcome = { ok: true; batchId: string } | { ok: false; message: string };

export const isPortraitBatch = (value: unknown): value is PortraitBatch =>
  isRecord(value) &&
  isText(value.id) &&
  typeof value.createdAt === 'number' &&
  (value.kind === 'compose' || value.kind === 'restyle') &&
  isText(value.prompt) &&
  isRecord(value.params) &&
  isText(value.params.model) &&
  isText(value.params.ratio) &&
  Array.isArray(value.images) &&
  value.images.every(isRecord);

export const isStudioImage = (value: unknown): value is StudioImage =>
  isRecord(value) &&
  isText(value.id) &&
  isText(value.name) &&
  isText(value.url) &&
  typeof value.createdAt === 'number';

/** Whether a picture is still to come, or at least nobody has said why not. */
export const isOpenCell = ({ url, error, task }: PortraitCell): boolean => !url && (!error || Boolean(task));

/** As long as a picture has neither come nor failed, perhaps in another window. */
export const isBeingDrawn = ({ images }: PortraitBatch): boolean =>
  images.some(({ url, error }) => !url && !error);
