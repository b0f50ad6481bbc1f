import {
  AudioLines,
  AudioWaveform,
  History,
  LayoutTemplate,
  Library,
  type LucideIcon,
  Mic,
  WandSparkles,
} from 'lucide-react';
import type { ComponentType } from 'react';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import type { TtsPageId } from '../records';

export interface SpeechPageProps {
  page: TtsPageId;
  /** Whether the page is on screen. One that the user has left stays mounted. */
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

export interface SpeechPanelProps {
  page: TtsPageId;
  /** The page has been given something to show: a panel that lies over it leaves. */
  onApplied(): void;
}

/** Stands beside the pages when the user wants it. */
export interface SpeechPanel {
  id: 'history' | 'templates';
  label: string;
  icon: LucideIcon;
  load(): Promise<ComponentType<SpeechPanelProps>>;
}

/** The pages of the editor, in the order of its navigation. */
export const speechPages: readonly SpeechPage[] = [
  {
    id: 'library',
    label: '音色库',
    icon: Library,
    load: async () => (await import('../voices/library/LibraryPage')).LibraryPage,
  },
  {
    id: 'speech',
    label: '语音合成',
    icon: AudioLines,
    load: async () => (await import('../engines/seed/speech/SeedSpeechPage')).SeedSpeechPage,
  },
  {
    id: 'audio-gen',
    label: '音频生成',
    icon: AudioWaveform,
    load: async () => (await import('../engines/AudioGenPage')).AudioGenPage,
  },
  {
    id: 'voice-clone',
    label: '声音复刻',
    icon: Mic,
    load: async () => (await import('../voices/clone/ClonePage')).ClonePage,
    isAvailable: () => getCurrentConfigs()['tts.seedAudio.voiceClone.enabled'],
  },
  {
    id: 'voice-design',
    label: '音色设计',
    icon: WandSparkles,
    load: async () => (await import('../voices/design/DesignPage')).DesignPage,
    isAvailable: () => getCurrentConfigs()['tts.seedAudio.voiceDesign.enabled'],
  },
];

export const speechPanels: readonly SpeechPanel[] = [
  {
    id: 'history',
    label: '历史',
    icon: History,
    load: async () => (await import('../history/HistoryPanel')).HistoryPanel,
  },
  {
    id: 'templates',
    label: '模板',
    icon: LayoutTemplate,
    load: async () => (await import('../templates/TemplatesPanel')).TemplatesPanel,
  },
];

/** Whether the editor has that page now. A control that leads there asks first. */
export const hasSpeechPage = (id: TtsPageId): boolean =>
  speechPages.some(page => page.id === id && (page.isAvailable?.() ?? true));
