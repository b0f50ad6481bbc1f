/*
 * Serves the registration page and creates the account that its form asks for. The invite
 * parameters travel in the address from the first GET through each failed attempt, and are only
 * resolved once the account exists, because the invite is stored under the new user's id. An
 * unknown inviter does not stop the registration; the user is then simply bound to nobody.
 */
import type { SandboxContext } from '../context';
import type { SandboxReply } from '../router';
import { escapeHtml, page } from '../site/pageParts';
import { addUser, secret } from '../site/state';
import { bindInvite } from './rebates';

/**
 * The form posts back to the same query, so `aff` and `t` survive a refused name.
 */
const form = (query: URLSearchParams, problem = ''): SandboxReply =>
  page(
    '注册',
    `<h1>注册练习账号</h1>
    <section><form method="post" action="/register?${escapeHtml(query)}">
      <p><label>用户名 <input name="username" required minlength="2" maxlength="20" autofocus></label>
      <button>注册</button></p>
      <p class="hint">${escapeHtml(problem || '密码由练习环境生成，注册后会显示')}</p>
    </form></section>`,
  );

/** Where invite links lead: `?aff=` names who invited, `&t=` the promoter's link. */
export function addRegisterRoutes({ router, site }: SandboxContext): void {
  router.on('GET /register', ({ query }) => form(query));
  router.on('POST /register', request => {
    const { query } = request;
    // Trimming comes before both checks, so spaces can neither fill up a short name nor disguise
    // one in use.
    const username = new URLSearchParams(request.text()).get('username')?.trim() ?? '';
    if (username.length < 2) return form(query, '用户名至少 2 个字符');
    if (site.users.some(user => user.username === username)) return form(query, '这个用户名已被使用');
    // The password is made up here, so that nobody leaves a real one in practice data.
    const password = secret().slice(0, 8);
    const user = addUser(site, { username, password, display_name: username });

    const inviter = site.users.find(({ aff_code }) => aff_code === query.get('aff'));
    const link = site.referral.links.find(({ seq }) => seq === query.get('t'));
    // The link counts only if its promoter belongs to the inviter named by `aff`. Otherwise the
    // invite is still bound, but without a link, and shows up under the inviter's plain row.
    const isOwnLink = site.referral.promoters.some(
      ({ id, userId }) => id === link?.promoter && userId === inviter?.id,
    );
    if (inviter) bindInvite(site, user, { inviter: inviter.id, link: isOwnLink ? link?.id : undefined });
    const from = inviter ? `，邀请人是${escapeHtml(inviter.display_name)}` : '';
    return page(
      '注册成功',
      `<h1>注册成功</h1><section><p>现在可以在 Tavrel 里登录${from}。</p>
      <p>用户名 <code>${escapeHtml(username)}</code> 密码 <code>${password}</code></p></section>`,
    );
  });
}
