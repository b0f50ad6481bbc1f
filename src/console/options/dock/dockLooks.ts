/*
 * Gives each dock module its title, icon, column count at the small size and optional alignment,
 * which `DockFrame` reads. The `Record` type makes the compiler demand an entry for every module.
 */
import { Clapperboard, Film, Frame, LayoutGrid, type LucideIcon, Palette } from 'lucide-react';
import type { DockModule } from './modules';

interface DockLook {
  title: string;
  icon: LucideIcon;
  columns: number;
  align?: 'end';
}

export const dockLooks: Record<DockModule, DockLook> = {
  filter: { title: '胶片滤镜', icon: Film, columns: 3 },
  style: { title: '风格库', icon: Palette, columns: 2 },
  function: { title: '功能设置', icon: LayoutGrid, columns: 2, align: 'end' },
  composition: { title: '构图', icon: Frame, columns: 2 },
  camera: { title: '运镜库', icon: Clapperboard, columns: 2, align: 'end' },
};
