import {
  ArrowLeftRight,
  Captions,
  FolderOpen,
  type LucideIcon,
  Music,
  Settings,
  SlidersHorizontal,
  Sparkles,
  Sticker,
  Type,
} from 'lucide-react';
import type { ComponentType } from 'react';
import type { WorkbenchBridge } from '../bridge/bridgeClient';
import { AdjustmentsPanel } from './adjustments/AdjustmentsPanel';
import type { AssetTabKey } from './assetPanelStore';
import { ProjectSettingsPanel } from './settings/ProjectSettingsPanel';
import { EffectsPanel } from './assets/effects/EffectsPanel';
import { MediaPanel } from './assets/media/MediaPanel';

export interface AssetTab {
  key: AssetTabKey;
  label: string;
  icon: LucideIcon;
  /** A tab without one isn't shown. */
  Panel?: ComponentType<{ bridge?: WorkbenchBridge }>;
}

/** In the rail's order. */
export const assetTabs: readonly AssetTab[] = [
  {
    key: 'media',
    label: '素材',
    icon: FolderOpen,
    Panel: MediaPanel,
  },
  {
    key: 'sounds',
    label: '音效',
    icon: Music,
  },
  {
    key: 'text',
    label: '文字',
    icon: Type,
  },
  {
    key: 'stickers',
    label: '贴纸',
    icon: Sticker,
  },
  {
    key: 'effects',
    label: '特效',
    icon: Sparkles,
    Panel: EffectsPanel,
  },
  {
    key: 'transitions',
    label: '转场',
    icon: ArrowLeftRight,
  },
  {
    key: 'captions',
    label: '字幕',
    icon: Captions,
  },
  {
    key: 'adjustment',
    label: '调色',
    icon: SlidersHorizontal,
    Panel: AdjustmentsPanel,
  },
  {
    key: 'settings',
    label: '设置',
    icon: Settings,
    Panel: ProjectSettingsPanel,
  },
];
