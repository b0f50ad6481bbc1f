import type { SandboxContext } from '../context';
import type { SandboxReply } from '../router';
import { escapeHtml, page } from '../site/pageParts';
import { addUser } from '../site/state';
import { bindInvite } from './rebates';

const form = (query: URLSearchParams, problem = ''): SandboxReply =>
  page(
    '注册',
    `<h1>注册练习账号</h1>
    <section><form method="post" action="/register?${escapeHtml(query)}">
      <p><label>用户名 <input name="username" required minlength="2" maxlength="20"></label></p>
      <p><label>密码 <input name="password" type="password" required minlength="8"></label></p>
      <p>${escapeHtml(problem)}</p><button>注册</button>
    </form></section>`,
  );

/** Where invite links lead: `?aff=` names who invited, `&t=` the promoter's link. */
export function addRegisterRoutes({ router, site }: SandboxContext): void {
  router.on('GET /register', ({ query }) => form(query));
  router.on('POST /register', request => {
    const { query } = request;
    const given = new URLSearchParams(request.text());
    const [username, password] = [given.get('username')?.trim() ?? '', given.get('password') ?? ''];
    if (username.length < 2 || password.length < 8)
      return form(query, '用户名至少 2 个字符，密码至少 8 个字符');
    if (site.users.some(user => user.username === username)) return form(query, '这个用户名已被使用');
    const user = addUser(site, { username, password, display_name: username });
    const inviter = site.users.find(({ aff_code }) => aff_code === query.get('aff'));
    const link = site.referral.links.find(({ seq }) => seq === query.get('t'));
    const isOwnLink = site.referral.promoters.some(
      ({ id, userId }) => id === link?.promoter && userId === inviter?.id,
    );
    if (inviter) bindInvite(site, user, { inviter: inviter.id, link: isOwnLink ? link?.id : undefined });
    const from = inviter ? `，邀请人是${escapeHtml(inviter.display_name)}` : '';
    return page('注册成功', `<h1>注册成功</h1><section><p>现在可以在工作室里登录${from}。</p></section>`);
  });
}
