/*
 * Serves tutorials grouped into categories, and takes signed feedback from the studio. The
 * tutorials are fixed data filtered by the requested types, while accepted feedback joins the
 * report list in the site state that other routes also fill.
 */
import type { SandboxContext } from '../context';
import { succeed } from '../site/access';
import { adminFailure, createAdminAccess } from '../site/adminAccess';

/**
 * Kept out of the list below because it is offered in a category of its own.
 */
const agentTutorial = {
  id: 3,
  type: 'markdown',
  title: '和 TavrelAgent 一起创作',
  content_md: [
    '1. 直接告诉它你想要什么，它会看着画布回答。',
    '2. 允许它**在画布上生成**后，它可以替你做图片和视频。每次都会扣费。',
    '3. 点**返回画布**，它会在后台继续。',
  ].join('\n'),
};

const tutorials = [
  {
    id: 1,
    type: 'markdown',
    title: '做出第一张图片',
    description: '从一句话到一张图，大约一分钟。',
    content_md: [
      '1. 在首页**创建新项目**。',
      '2. 在画布下方写下想要的画面，选好模型，点击生成。',
      '3. 点击生成好的图片，可以看到它的提示词和参数；**一键复用**会把它们放回输入框。',
    ].join('\n'),
  },
  {
    id: 2,
    type: 'markdown',
    title: '让图片动起来',
    content_md:
      '选中一张图片，切换到**视频**，描述镜头的运动再生成。视频里的任何一帧都可以**抽帧**成新的图片。',
  },
];

/** Help for users: the published tutorials, and the reports of failed runs. */
export function addSupportRoutes({ router, site }: SandboxContext): void {
  router.on('GET /api/tutorials/public', ({ query }) => {
    // Without the parameter only 'video' is asked for. As the tutorials here are all markdown, the
    // first category is then empty and the second is left out.
    const types = query.get('types')?.split(',') ?? ['video'];
    const offered = tutorials.filter(({ type }) => types.includes(type));
    const categories = [
      { id: 1, name: '快速上手', tutorials: offered },
      ...(types.includes('markdown')
        ? [{ id: 2, name: 'TavrelAgent', feature_key: 'qel', tutorials: [agentTutorial] }]
        : []),
    ];
    return succeed({ categories });
  });

  // Counts accepted feedback from 1 and starts over whenever the routes are added again.
  let lastId = 0;
  const takeFeedback = createAdminAccess(site).signed(request => {
    const report = request.json();
    // The account id is compared strictly, so a numeric id sent as a string doesn't match. Refused
    // feedback is neither stored nor numbered.
    if (
      !['node_error', 'avatar_request'].includes(String(report.type)) ||
      !site.users.some(({ id }) => id === report.api_id)
    )
      return adminFailure(400, 'INVALID_PARAMS', '反馈内容不完整');
    site.reports = [...site.reports.slice(-99), { path: request.path, report }];
    // A user who has written a note is offered a person to talk to.
    const qr = report.user_note ? { title: '示例客服', link: `${request.origin}/` } : undefined;
    return succeed({ id: ++lastId, qr });
  });
  router.on('POST /api/feedback', takeFeedback);
}
