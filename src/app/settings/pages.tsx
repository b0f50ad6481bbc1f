/*
 * Builds the grouped list of settings pages, each entry pairing a tab key with its label, icon and
 * component. The host's capabilities are read once, when the module is loaded, to settle the
 * wording of the storage entry and whether the update page is listed. A capability that changed
 * later would have no effect here.
 */
import { Eye, HardDrive, Palette, RefreshCw } from 'lucide-react';
import type { ComponentType, ReactNode } from 'react';
import type { SettingsTab } from '@/account/events';
import { platformHost } from '@/platform/platformHost';
import { ModelVisibilityPage } from './models/ModelVisibilityPage';
import { StoragePage } from './storage/StoragePage';
import { ThemePage } from './theme/ThemePage';
import { UpdatePage } from './update/UpdatePage';

interface SettingsPage {
  tab: SettingsTab;
  label: string;
  icon: ReactNode;
  Page: ComponentType;
}

/**
 * Kept apart so that the list below can spread it in or leave it out.
 */
const updatePage: SettingsPage = { tab: 'update', label: '检查更新', icon: <RefreshCw />, Page: UpdatePage };

/** The pages of the settings window below those of the keys, in their order. */
export const settingsGroups: { title: string; pages: SettingsPage[] }[] = [
  { title: '外观', pages: [{ tab: 'theme', label: '主题', icon: <Palette />, Page: ThemePage }] },
  {
    title: '系统',
    pages: [
      { tab: 'models', label: '模型显示', icon: <Eye />, Page: ModelVisibilityPage },
      {
        tab: 'storage',
        label: platformHost.capabilities.localFiles ? '存储路径' : '缓存清理',
        icon: <HardDrive />,
        Page: StoragePage,
      },
      ...(platformHost.capabilities.autoUpdate ? [updatePage] : []),
    ],
  },
];
