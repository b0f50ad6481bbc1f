import { wait } from '@/common/async';
import type { SandboxContext } from '../../context';
import type { SandboxReply } from '../../router';
import { escapeHtml } from '../../site/pageParts';

const redirect = (location: string): SandboxReply => ({ status: 302, headers: { location } });

const html = (body: SandboxReply['body']): SandboxReply => ({
  headers: { 'content-type': 'text/html; charset=utf-8' },
  body,
});

const caption = '她在灯塔下捡到一只旧罗盘，指针却总是指向大海。老船长说，它指的不是北，是你最想见的人。';

const filmPage = (title: string, text: string) =>
  `<!doctype html><meta charset="utf-8"><title>${escapeHtml(title)}</title><meta property="og:description" content="${escapeHtml(text)}">`;

async function* withoutEnd() {
  yield filmPage('没有尽头的页面', '这个页面永远不会结束，但它的文案在最前面就已经给出来了。');
  for (;;) {
    await wait(5);
    yield '<p>还没完</p>'.repeat(2000);
  }
}

/** The pages behind links that a user could paste, by host and path. */
const pages: Record<string, { label?: string; answer(): SandboxReply }> = {
  'v.douyin.com/lighthouse/': {
    label: '抖音短链接，跳转两次后有文案',
    answer: () => redirect('https://www.iesdouyin.com/share/video/7300000000000000001/?from=web'),
  },
  'www.iesdouyin.com/share/video/7300000000000000001/': {
    answer: () => html(filmPage('灯塔下的罗盘 - 抖音', `${caption} #故事 - 抖音`)),
  },
  'v.douyin.com/expired/': {
    label: '抖音链接已失效，跳转到首页',
    answer: () => redirect('https://www.douyin.com/'),
  },
  'www.douyin.com/': { answer: () => html('<title>抖音</title>') },
  'v.kuaishou.com/inside': {
    label: '快手链接，跳转到内网地址',
    answer: () => redirect('http://10.0.0.1/admin'),
  },
  'xhslink.com/endless': { label: '小红书页面，没有尽头', answer: () => html(withoutEnd()) },
  'xhslink.com/brackets': {
    label: '小红书页面，只有 200 万个“<”',
    answer: () => html('<'.repeat(2_000_000)),
  },
};

/** The links, for the practice page. */
export const sharePageLines: readonly string[] = Object.entries(pages).flatMap(([address, { label }]) =>
  label ? `<code>https://${address}</code> <span class="hint">${label}</span>` : [],
);

/** The share pages of video platforms. The installation sends the host here for them. */
export function addSharePageRoutes({ router }: SandboxContext): void {
  router.on('GET /share-pages/:host/*', ({ params }) => {
    const found = pages[`${params.host}/${params.rest}`];
    return found?.answer() ?? { ...html('<title>页面不存在</title>'), status: 404 };
  });
}
