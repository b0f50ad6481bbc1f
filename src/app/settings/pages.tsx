import { Palette } from 'lucide-react';
import type { ComponentType, ReactNode } from 'react';
import type { SettingsTab } from '@/account/events';
import { ThemePage } from './theme/ThemePage';

interface SettingsPage {
  tab: SettingsTab;
  label: string;
  icon: ReactNode;
  Page: ComponentType;
}

/** The pages of the settings window below those of the keys, in their order. */
export const settingsGroups: { title: string; pages: SettingsPage[] }[] = [
  { title: '外观', pages: [{ tab: 'theme', label: '主题', icon: <Palette />, Page: ThemePage }] },
];
