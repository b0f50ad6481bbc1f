import type { SandboxContext } from '../context';
import { json } from '../router';

const added = (module: string, preset_id: string, name: string, description: string, prompt: string) => ({
  module,
  preset_id,
  name,
  description,
  prompt,
  image_url: null,
  enabled: 1,
  sort: 0,
  is_builtin: 0,
});

const presets = [
  added('style', 'ink-wash', '水墨写意', '浓淡墨色，大片留白', '中国水墨写意风格，墨色浓淡相宜，大面积留白'),
  added('style', 'watercolor', '透明水彩', '轻盈的晕染与纸纹', '透明水彩画风格，湿画法晕染，可见纸张纹理'),
  added('style', 'clay', '黏土定格', '带指纹的手作质感', '黏土定格动画风格，手工捏制质感，柔和布光'),
  added(
    'function',
    'expressions',
    '表情九宫格',
    '同一角色的九种表情',
    '同一角色的九种表情，三行三列排布，纯色背景',
  ),
  // The back end may also reword what ships with the studio.
  { module: 'function', preset_id: '四视图', description: '三个全身角度加一个面部特写', is_builtin: 1 },
];

/** The filters, styles and functions that the admin back end adds to the shipped ones. */
export function addDockPresetRoutes({ router }: SandboxContext): void {
  router.on('GET /api/dock-presets', () => json({ success: true, presets }));
}
