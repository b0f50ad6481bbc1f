import type { SandboxContext } from '../../context';
import { json } from '../../router';
import { page } from '../../site/pageParts';

const preset = {
  category: 'preset',
  block_key: 'suspense',
  title: '悬疑短剧',
  content: '每页末尾留一个疑点，下一页给出一半答案；对白短促，旁白只写时间和地点；真相放在最后两页。',
  sort: 10,
  enabled: 1,
};

const styles = [
  {
    style_id: 'style_papercut',
    name: '剪纸风格',
    subtitle: '层叠纸片与柔和投影，适合民间故事',
    content: '剪纸艺术，多层彩纸叠放，边缘有柔和投影，纹样对称，正红与靛蓝为主，背景为素色宣纸。',
    sort: 30,
    enabled: 1,
  },
  // The back end may withdraw what ships with the studio.
  { style_id: 'style_bw_narrative', enabled: 0 },
];

/** The account site's additions to the studio's own prompt texts and styles. */
export function addComicConfigRoutes({ router }: SandboxContext): void {
  router.on('GET /api/comic/config', ({ origin }) =>
    json({
      success: true,
      prompt_set: { version: 'practice-1', blocks: [preset] },
      styles,
      tutorial_url: `${origin}/comic/tutorial`,
      image_concurrency: 3,
    }),
  );
  router.on('GET /comic/tutorial', () =>
    page(
      '一键漫画教程',
      '<h1>一键漫画</h1><p>1. 在「创作设置」粘贴故事，选择方案、页数和画风，生成方案。</p><p>2. 在「分镜生图」检查角色设定，再批量生图。</p><p>3. 在「配音导出」生成配音，导出图片或压缩包。</p>',
    ),
  );
}
