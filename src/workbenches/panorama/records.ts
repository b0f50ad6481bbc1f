/*
 * Defines the choices for a panorama and reads them from stored node data. The readers accept
 * unknown values and fall back to a default, so callers get a valid choice.
 */
import type { CanvasNodeData } from '@/canvas/model/records';
import { trimmedText } from '@/common/texts';
import type { PanoramaMode } from '@/generation/catalogue/groups/imageModelLists';

export type { PanoramaMode };

/**
 * The type comes from the keys, so a new one also needs a text in buildPrompt.ts and a case in
 * sceneTypeOf, which otherwise reads it as 'auto'.
 */
export const sceneTypes = { auto: '自动', interior: '室内', exterior: '室外' } as const;
export type SceneType = keyof typeof sceneTypes;

export const referenceModes = { 'scene-extend': '场景延展', 'style-guide': '风格参考' } as const;
export type ReferenceMode = keyof typeof referenceModes;

export const panoramaModeOf = (value: unknown): PanoramaMode =>
  value === 'long-strip' ? 'long-strip' : 've720';

export const sceneTypeOf = (value: unknown): SceneType =>
  value === 'interior' || value === 'exterior' ? value : 'auto';

export const referenceModeOf = (value: unknown): ReferenceMode =>
  value === 'style-guide' ? 'style-guide' : 'scene-extend';

/** The address of a node's own panorama. */
export const ownPanorama = ({ panoramaSource, wideImageSource }: CanvasNodeData): string =>
  trimmedText(panoramaSource) || trimmedText(wideImageSource);
