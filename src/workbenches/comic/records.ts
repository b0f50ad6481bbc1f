import type { FeedbackQr } from '@/canvas/model/records';
import type { PictureTask } from '@/generation/panels/drawPicture';
import type { StoredTask } from '@/models/tasks/storedTask';

/** Copies of a project share their node ids. */
export interface ComicPlace {
  projectId: string;
  nodeId: string;
}

/** What a comic node keeps in its `comic` field. Records are never changed in place: what stays keeps its identity. */
export interface ComicProject {
  meta: ComicMeta;
  /** Of the last plans. */
  characters: ComicCharacter[];
  /** What pages refer to, shared by all chapters. */
  assets: ComicAsset[];
  /** In any order: `pageNo` counts. */
  pages: ComicPage[];
  /** The last 500 entries. */
  logs: ComicLogEntry[];
  settings: ComicSettings;
  /** The user's words for prompt blocks, by their composite keys. */
  promptOverrides: Record<string, string>;
  promptTemplates: ComicPromptTemplate[];
  cover?: ComicCover;
}

export interface ComicCover {
  image?: string;
  prompt?: string;
}

/** What a plan says about the whole story. In long mode each chapter has its own. */
export interface ComicPlanFields {
  outline?: string;
  tags?: string[];
  /** A text is an anchor of an older form. */
  worldAnchors?: (ComicWorldAnchor | string)[];
  storyType?: string;
  emotion?: string;
}

export interface ComicMeta extends ComicPlanFields {
  title: string;
  /** The last plan's own. While the comic has it, the next plan's takes its place. */
  plannedTitle?: string;
  /** One short story, or a novel in chapters. */
  workMode: 'short' | 'long';
  chapters: ComicChapter[];
  activeChapterId?: string;
  /** Whether the model chooses how many pages there are, or the user does in `pageCount`. */
  pagesMode: 'auto' | 'custom';
  pageCount?: number;
  /** The key of the prompt preset. */
  plan: string;
  styleId: string;
  /** The story of the short mode. */
  sourceText?: string;
}

export type ComicChapterStatus = 'draft' | 'generating' | 'done' | 'error';

export interface ComicChapter extends ComicPlanFields {
  id: string;
  /** From 1, without gaps. The list may have any order. */
  chapterNo: number;
  title: string;
  content: string;
  status: ComicChapterStatus;
}

export type ComicWorldAnchor = {
  type: 'scene' | 'prop';
  name: string;
  description?: string;
  /** What about it may change, and what may not. */
  variationRule?: string;
};

export interface ComicAppearance {
  face?: string;
  eyes?: string;
  hair?: string;
  upperWear?: string;
  lowerWear?: string;
  body?: string;
  temperament?: string;
}

export interface ComicCharacter {
  id: string;
  name: string;
  role?: string;
  appearance: ComicAppearance;
  /** All of the appearance in one text, for drawing. */
  description?: string;
  /** None in short mode. */
  chapterId?: string;
  image?: string;
}

export type ComicAssetType = 'character' | 'scene' | 'prop';

/** A character, place or thing that has to look alike on all pages. */
export interface ComicAsset {
  id: string;
  type: ComicAssetType;
  name: string;
  /** Other names that the story may still have for it. */
  formerNames?: string[];
  description?: string;
  variationRule?: string;
  /** Its reference sheet. */
  image?: string;
  /** What the sheet was drawn from. None for a picture that the user has chosen. */
  drawnFrom?: { styleId: string; description: string; ratio: string };
  styleImage?: string;
  /** What a model has seen in the style image. */
  styleDescription?: string;
  /** Of its reference sheet. */
  aspectRatio?: string;
  libraryAssetId?: string;
  /** Its sheet was ordered and is awaited. */
  task?: PictureTask;
}

/** A piece of a page's voice-over that was ordered. It is asked for before another one is ordered. */
export interface ComicVoiceTask extends StoredTask {
  modelId: string;
  voiceId: string;
  text: string;
}

export type ComicPageStatus = 'draft' | 'generating' | 'done' | 'error' | 'stale' | 'aborted';

export interface ComicDialogueLine {
  speaker?: string;
  line: string;
}

export interface ComicStoryboard {
  scene?: string;
  focus?: string;
  composition?: string;
  narration?: string;
  /** What stands in the bubbles, a line each. */
  dialogue?: string;
  dialogueLines?: ComicDialogueLine[];
  emotion?: string;
}

export interface ComicPage {
  id: string;
  pageNo: number;
  storyboard: ComicStoryboard;
  prompt?: string;
  status: ComicPageStatus;
  image?: string;
  /** Why it failed last, without secrets. */
  error?: string;
  /** Its picture was ordered and is awaited: it is asked for before another one is ordered. */
  task?: PictureTask;
  /** Earlier pictures, the newest first. */
  history: ComicPageHistoryEntry[];
  voiceoverAudio?: string;
  /** What the sound says, and in which voices: see `spokenAs`. */
  voicedAs?: string;
  /** Until the whole page is spoken. */
  voiceTasks?: ComicVoiceTask[];
  feedbackSubmitted?: boolean;
  feedbackQr?: FeedbackQr;
  /** None in short mode. */
  chapterId?: string;
}

export interface ComicPageHistoryEntry {
  id: string;
  image: string;
  /** The whole prompt of the page when the picture was replaced. */
  promptSnapshot: string;
  source: string;
  createdAt: number;
}

export type ComicLogLevel = 'info' | 'success' | 'warn' | 'error';

export interface ComicLogEntry {
  id: string;
  ts: number;
  level: ComicLogLevel;
  message: string;
  pageNo?: number;
}

export interface ComicVoiceoverSettings {
  modelId?: string;
  /** For whoever has no voice of their own. */
  voiceId?: string;
  narrationVoiceId?: string;
  /** By the speaker's name. */
  characterVoices?: Record<string, string>;
  voiceHintSeen?: boolean;
}

export interface ComicSettings {
  textModelId?: string;
  imageModelId?: string;
  voiceover?: ComicVoiceoverSettings;
}

export type ComicTemplateType =
  | 'novel_system_short'
  | 'novel_system_long'
  | 'novel_user'
  | 'image_system'
  | 'image_prefix'
  | 'image_suffix';

export interface ComicPromptTemplate {
  id: string;
  type: ComicTemplateType;
  name: string;
  content: string;
  /** One of a type at most. */
  enabled: boolean;
  createdAt: number;
  updatedAt: number;
}

/** What the node's card shows. It stands beside the comic, in the node's data. */
export type ComicNodeSummary = {
  comicTitle: string;
  comicPages: string[];
  comicPageCount: number;
  comicDoneCount: number;
  comicStatus: 'idle' | 'generating' | 'error' | 'done';
};

export interface ComicPromptBlock {
  category: string;
  blockKey: string;
  /** The category, "::" and the block's key. */
  compositeKey: string;
  title: string;
  content: string;
  sort: number;
  overridden: boolean;
  source: 'default' | 'cache' | 'server' | 'override';
}

export interface ComicStylePreset {
  styleId: string;
  name: string;
  /** Its words in a prompt. */
  content: string;
  badge?: string;
  subtitle?: string;
  useCases?: string;
  tags: string[];
  previewImage?: string;
  isDefault: boolean;
  isBuiltin: boolean;
  sort: number;
  source: 'default' | 'server';
}

export interface ComicImageModel {
  modelId: string;
  displayName?: string;
  groupName?: string;
  capabilities: string[];
  isDefault: boolean;
  sort: number;
}

/** Prompt texts, styles and models: what comes with the studio, what the site serves and what the project changes. */
export interface ComicPromptSet {
  version: string | number | null;
  blocks: ComicPromptBlock[];
  blocksByKey: Record<string, ComicPromptBlock>;
  styles: ComicStylePreset[];
  models: ComicImageModel[];
}
