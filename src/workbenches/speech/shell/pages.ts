import type { LucideIcon } from 'lucide-react';
import type { ComponentType } from 'react';
import type { TtsPageId } from '../records';

export interface SpeechPageProps {
  page: TtsPageId;
  /** It is on screen. A page that the user has left stays mounted. */
  active: boolean;
}

export interface SpeechPage {
  id: TtsPageId;
  label: string;
  icon: LucideIcon;
  load(): Promise<ComponentType<SpeechPageProps>>;
  /** Asked whenever the editor draws; without it the page is always there. */
  isAvailable?(): boolean;
}

/** Stands beside the pages when the user wants it. */
export interface SpeechPanel {
  id: 'history' | 'templates';
  label: string;
  icon: LucideIcon;
  load(): Promise<ComponentType<{ page: TtsPageId; onClose(): void }>>;
}

/** The pages of the editor, in the order of its navigation. */
export const speechPages: readonly SpeechPage[] = [];

export const speechPanels: readonly SpeechPanel[] = [];
