/*
 * Ties each asset tab's key to its label, its icon and the panel that fills it. The panels are
 * listed as components, not elements, so whoever renders a tab creates the panel and hands it the
 * bridge. The types reject an unknown key but do not demand a row for every key, so a new
 * AssetTabKey compiles without a tab here.
 */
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
import { EffectsPanel } from './assets/effects/EffectsPanel';
import { MediaPanel } from './assets/media/MediaPanel';
import { SoundsPanel } from './assets/sounds/SoundsPanel';
import { StickersPanel } from './assets/stickers/StickersPanel';
import { TextPresetsPanel } from './assets/text/TextPresetsPanel';
import { TransitionsPanel } from './assets/transitions/TransitionsPanel';
import { CaptionsPanel } from './captions/CaptionsPanel';
import { ProjectSettingsPanel } from './settings/ProjectSettingsPanel';

export interface AssetTab {
  key: AssetTabKey;
  label: string;
  icon: LucideIcon;
  /**
   * The bridge is optional, so a panel listed here has to render without one. A component that
   * takes no props, such as EffectsPanel, fits the type as well.
   */
  Panel: ComponentType<{ bridge?: WorkbenchBridge }>;
}

/** The tabs in the rail's order. */
export const assetTabs: readonly AssetTab[] = [
  { key: 'media', label: '素材', icon: FolderOpen, Panel: MediaPanel },
  { key: 'sounds', label: '音效', icon: Music, Panel: SoundsPanel },
  { key: 'text', label: '文字', icon: Type, Panel: TextPresetsPanel },
  { key: 'stickers', label: '贴纸', icon: Sticker, Panel: StickersPanel },
  { key: 'effects', label: '特效', icon: Sparkles, Panel: EffectsPanel },
  { key: 'transitions', label: '转场', icon: ArrowLeftRight, Panel: TransitionsPanel },
  { key: 'captions', label: '字幕', icon: Captions, Panel: CaptionsPanel },
  { key: 'adjustment', label: '调色', icon: SlidersHorizontal, Panel: AdjustmentsPanel },
  { key: 'settings', label: '设置', icon: Settings, Panel: ProjectSettingsPanel },
];
