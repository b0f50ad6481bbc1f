import { isRecord } from '@/common/isRecord';
import { isText } from '@/common/texts';
import { isWebAddress } from '@/common/webAddress';
import { isStoredTask, type StoredTask } from '@/models/tasks/storedTask';
import { isValidAvatarName } from './names';

export type OriginKind = 'image' | 'video';

export const restyleKinds = ['pose', 'outfit', 'background'] as const;
/** A thing that a restyled portrait has changed. */
export type RestyleKind = (typeof restyleKinds)[number];

/** Where a digital human comes from, if not from a file. */
export interface AvatarLineage {
  sourceAvatarId?: string;
  studioImageId?: string;
  restyleKinds?: RestyleKind[];
}

/** A digital human: a face, a voice, and usually a clip in which it reads its sample script. All addresses are public. */
export interface AvatarRecord extends AvatarLineage {
  id: string;
  name: string;
  /** The portrait, or a frame of the film. */
  imageUrl: string;
  voiceId: string;
  createdAt: number;
  updatedAt: number;
  /** "video" as soon as it has a film; what it was made from says `originKind`. */
  sourceKind?: OriginKind;
  videoUrl?: string;
  videoSec?: number;
  /** The clip lies where it was rendered, and is deleted there after a while: it gets a lasting address when it can. */
  isUnhosted?: true;
  /** The film's file on this device, until it is hosted. */
  ownCopy?: string;
  /** With `originUrl` or not at all. */
  originKind?: OriginKind;
  originUrl?: string;
  sampleScript?: string;
  driver?: string;
  motion?: string;
}

export type NewAvatarInput = Omit<AvatarRecord, 'id' | 'createdAt' | 'updatedAt'>;

export interface SampleClipInput {
  originKind: OriginKind;
  originUrl: string;
  /** Seconds, of a film. */
  originSec?: number;
  voiceId: string;
  /** The words that the digital human says. */
  script: string;
  /** For a portrait. */
  driver?: string;
  motion?: string;
  resolution?: string;
}

export interface SampleClip extends Pick<AvatarRecord, 'isUnhosted' | 'ownCopy'> {
  videoUrl: string;
  videoSec?: number;
  audioSec: number;
}

/** The paid task that renders a clip. Its id says in its scope who makes it. */
export interface ClipTask extends StoredTask {
  audioSec: number;
}

export interface PendingClipRequest {
  name: string;
  voiceId: string;
  /** Becomes the digital human's `imageUrl`. */
  coverUrl: string;
  input: SampleClipInput;
  lineage?: AvatarLineage;
}

/** A digital human in the making. */
export interface PendingClip {
  id: string;
  /** "done" is never stored. */
  status: 'running' | 'failed' | 'done';
  createdAt: number;
  error?: string;
  /** Stays when only saving has failed, so that it isn't paid for again. */
  clip?: SampleClip;
  task?: ClipTask;
  request: PendingClipRequest;
}

export const avatarPrefix = 'av_';
/** Pending clips share a store with the digital humans. */
export const pendingPrefix = 'clip_';

const isOptionalText = (value: unknown) => value === undefined || isText(value);
const isAddress = (value: unknown) => isText(value) && isWebAddress(value);
const isOrigin = (value: unknown) => value === 'image' || value === 'video';
const isRestyleKind = (value: unknown) => restyleKinds.some(kind => kind === value);

export function isAvatarRecord(value: unknown): value is AvatarRecord {
  if (!isRecord(value)) return false;
  const { id, name, imageUrl, voiceId, createdAt, updatedAt, sourceKind, videoUrl, videoSec } = value;
  const isFilm = sourceKind === 'video';
  return (
    isText(id) &&
    id.startsWith(avatarPrefix) &&
    isText(name) &&
    isValidAvatarName(name) &&
    isAddress(imageUrl) &&
    isText(voiceId) &&
    voiceId !== '' &&
    Number.isFinite(createdAt) &&
    Number.isFinite(updatedAt) &&
    (sourceKind === undefined || isOrigin(sourceKind)) &&
    (isFilm ? isAddress(videoUrl) : isOptionalText(videoUrl)) &&
    (videoSec === undefined || (typeof videoSec === 'number' && (!isFilm || videoSec > 0))) &&
    (value.originKind === undefined
      ? value.originUrl === undefined
      : isOrigin(value.originKind) && isAddress(value.originUrl)) &&
    [value.sampleScript, value.driver, value.motion, value.sourceAvatarId, value.studioImageId].every(
      isOptionalText,
    ) &&
    (value.restyleKinds === undefined ||
      (Array.isArray(value.restyleKinds) && value.restyleKinds.every(isRestyleKind)))
  );
}

function isClipRequest(value: unknown): boolean {
  if (!isRecord(value) || ![value.name, value.voiceId, value.coverUrl].every(isText)) return false;
  const { input } = value;
  return (
    isRecord(input) &&
    [input.originUrl, input.script, input.voiceId].every(isText) &&
    isOrigin(input.originKind)
  );
}

/** Whether a stored record is a pending clip. */
export const isPendingClip = (value: unknown): value is PendingClip =>
  isRecord(value) &&
  isText(value.id) &&
  value.id.startsWith(pendingPrefix) &&
  (value.status === 'running' || value.status === 'failed') &&
  typeof value.createdAt === 'number' &&
  isOptionalText(value.error) &&
  (value.clip === undefined || (isRecord(value.clip) && isText(value.clip.videoUrl))) &&
  (value.task === undefined || isStoredTask(value.task)) &&
  isClipRequest(value.request);
