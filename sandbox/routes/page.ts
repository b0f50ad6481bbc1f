/*
 * Renders the practice page from the live state and registers the actions behind many of its
 * buttons. `overview` builds the whole body anew for each `GET /`, and the script in `keepFresh`
 * fetches that same address again and again, so that what the studio does in the meantime appears
 * without a reload. The POST routes change the shared `site`, or the market through its helpers,
 * and finish with `done`. Nothing is stored for the page itself: what it shows follows from the
 * state alone.
 */
import { getAppVersion } from '@/host/update/appVersion';
import { agentReleases } from '../agent/archives';
import type { SandboxContext } from '../context';
import { fillPlaza } from '../market/fill';
import { expireInMarket, marketSections } from '../market/practice';
import { troubledKeys } from '../models/dashScope';
import { json } from '../router';
import { announce, notify } from '../site/notices';
import { button, done, escapeHtml, page, section } from '../site/pageParts';
import { listReports, type ReportLine } from '../site/reports';
import { addRebate, redeemCodes, secretCodes } from '../site/rewards';
import { createSiteState, type OfferedRelease, practiceKey, releaseKinds } from '../site/state';
import { sharePageLines } from '../workbenches/comic/sharePages';
import { settleOrder } from './payments';

/**
 * Titles, summaries and records come from reports, so each is escaped before it enters the markup;
 * the record is escaped after `JSON.stringify`, so that its text can't close the `pre`. A report
 * without a time gets an empty `time` element.
 */
function reportRow({ title, summary, occurredAt, record }: ReportLine): string {
  const time = occurredAt ? new Date(occurredAt).toLocaleString('zh-CN') : '';
  const head = `${escapeHtml(title)} <span class="hint">${escapeHtml(summary)}</span><time class="hint">${time}</time>`;
  return `<details><summary>${head}</summary><pre>${escapeHtml(JSON.stringify(record, null, 2))}</pre></details>`;
}

function overview(context: SandboxContext): string {
  const { site } = context;
  // Undefined while no code has been sent, in which case the section shows its hint.
  const code = site.smsCodes.at(-1);
  // Only the newest login code counts: a login page that was opened again has forgotten its earlier ones.
  const scans = Object.entries(site.scans)
    .slice(-1)
    .filter(([, scan]) => scan.status === 'pending');
  // The age of an order isn't checked here. One that has run out stays in the list until a payment
  // route reads it and marks it as expired.
  const orders = Object.entries(site.orders).filter(([, order]) => order.status === 'pending');
  const { incidents, usage, feedback } = listReports(site);
  return [
    '<h1>练习环境</h1>',
    '<p>这里代替 Tavrel 要用的外部服务：账号、模型、充值和云存储。所有内容只在本机，不产生费用。</p>',
    section(
      '练习账号',
      site.users
        .filter(({ password }) => password)
        .map(
          ({ username, password, display_name }) =>
            `${escapeHtml(display_name)}：用户名 <code>${escapeHtml(username)}</code> 密码 <code>${escapeHtml(password)}</code>`,
        ),
      '没有账号，请重置练习环境',
    ),
    section('火山方舟、阿里云百炼或手动输入的 API Key', [`<code>${practiceKey}</code>`], ''),
    section(
      '账户有问题的阿里云百炼 API Key',
      Object.entries(troubledKeys).map(([key, [, code]]) => `<code>${key}</code> ${code}`),
      '',
    ),
    section(
      '短信验证码',
      code ? [`发往 ${escapeHtml(code.phone)}：<code>${code.code}</code>`] : [],
      '在登录页选择短信登录，填任意手机号，验证码会显示在这里',
    ),
    section(
      '等待扫码',
      scans.map(([scene, { purpose }]) => {
        const what = purpose === 'login' ? '登录' : '验证另一个账号';
        // The first button sends no status, and the scan route then takes `confirmed`; the second
        // one names `expired`.
        return `${what} ${button(`scan?scene=${scene}`, '扫码并确认')} ${button(`scan?scene=${scene}&status=expired`, '让它过期', true)}`;
      }),
      '在登录页打开二维码，就能在这里代替手机扫码',
    ),
    section(
      '待支付订单',
      orders.map(
        ([tradeNo, { money }]) =>
          `¥${money.toFixed(2)} ${button(`orders?trade_no=${tradeNo}`, '支付')} ${button(`orders?trade_no=${tradeNo}&outcome=failed`, '支付失败', true)}`,
      ),
      '没有订单',
    ),
    ...marketSections(context),
    section(
      '发布新版本',
      site.release
        ? [
            `v${escapeHtml(site.release.version)} ${releaseKinds[site.release.kind]} ${button('release', '撤回', true)}`,
          ]
        : [
            Object.entries(releaseKinds)
              .map(([kind, label]) => button(`release?kind=${kind}`, label, true))
              .join(' '),
          ],
      '',
    ),
    section(
      '发布 TavrelAgent 运行时',
      [
        Object.entries(agentReleases)
          .map(([kind, label]) => button(`agent?release=${kind}`, label, true))
          .join(' '),
      ],
      '',
    ),
    section(
      '兑换码与暗号（登录后填入首页右上角，每个账号各一次）',
      [Object.keys(redeemCodes), Object.values(secretCodes)].map(
        codes => `<p>${codes.map(code => `<code>${code}</code>`).join(' ')}</p>`,
      ),
      '',
    ),
    section('短视频分享链接（在漫画的「AI改文」里提取文案）', [...sharePageLines], ''),
    section('公告', [`下次打开 Tavrel 时弹出 ${button('announcements', '发布一条公告', true)}`], ''),
    section('分享返佣', [`假装有人用了你分享的模板 ${button('rebates', '产生一笔返佣')}`], ''),
    section('收到的反馈与需求', feedback.slice(0, 20).map(reportRow), '「一键反馈」和「提需求」会列在这里'),
    section('收到的异常报告', incidents.slice(0, 20).map(reportRow), '崩溃、卡顿和脚本错误会列在这里'),
    section('收到的使用事件与心跳', usage.slice(0, 20).map(reportRow), 'Tavrel 每隔一两分钟上报一次'),
    `<p>${button('reset', '重置练习环境', true)} <span class="hint">余额、订单和登录都回到最初</span></p>`,
  ].join('\n');
}

/**
 * A failed fetch gives an empty text without a `main`, so the shown page stays as it is. Parts are
 * paired by their position, which means that `overview` has to return the same parts in the same
 * order each time, the empty ones included. The children are copied into an array first, because
 * `replaceWith` moves a part out of the fetched document and a live list would shrink during the
 * loop.
 */
const keepFresh = `<script>
setInterval(async () => {
  const text = await fetch('/').then(answer => answer.text(), () => '');
  const fresh = new DOMParser().parseFromString(text, 'text/html').querySelector('main');
  const shown = document.querySelector('main');
  // Section by section, so that a report which is being read stays open.
  [...(fresh?.children ?? [])].forEach((part, at) => {
    const old = shown.children[at];
    if (part.innerHTML !== old.innerHTML && !old.querySelector('details[open]')) old.replaceWith(part);
  });
}, 1500);
</script>`;

/**
 * The practice page. Newcomers learn there how to try the studio, and play their part outside of it: scan, pay, let
 * time pass.
 */
export function addPageRoutes(context: SandboxContext): void {
  // These references are taken once, at registration, so the objects behind them must be changed
  // in place and never exchanged.
  const { router, site, cloud, objects, market } = context;
  router.on('GET /', () => page('练习环境', overview(context), keepFresh));

  router.on('GET /wechat/authorize', ({ query }) => {
    // `state` goes back exactly as it came, for the caller to compare. `URLSearchParams` encodes
    // it for the address, and `escapeHtml` then makes that address fit for the attribute.
    const callback = `/oauth/wechat_oauth?${new URLSearchParams({ code: 'practice', state: query.get('state') ?? '' })}`;
    return page(
      '微信登录',
      `<h1>微信授权</h1><p>练习环境代替微信的授权页。</p><p><a href="${escapeHtml(callback)}"><button>同意登录</button></a></p>`,
    );
  });

  /** Scans a login code; the one that was made last when no scene is given. */
  router.on('POST /_sandbox/scan', request => {
    // The last key is the newest because string keys keep their order of insertion. Keys that look
    // like integers would be sorted to the front instead.
    const scene = request.query.get('scene') ?? Object.keys(site.scans).at(-1) ?? '';
    const scan = site.scans[scene];
    if (!scan) return json({ success: false, message: 'no code is waiting' }, 404);
    scan.status = request.query.get('status') ?? 'confirmed';
    return done(request);
  });

  router.on('POST /_sandbox/orders', request => {
    // Trade numbers start with `T`, so they keep their order of insertion and the last one is the
    // latest order.
    const tradeNo = request.query.get('trade_no') ?? Object.keys(site.orders).at(-1) ?? '';
    // Any outcome but `failed` pays. An unknown or settled order is left alone, and the answer is
    // the same.
    settleOrder(site, tradeNo, request.query.get('outcome') === 'failed' ? 'failed' : 'paid');
    return done(request);
  });

  /** Publishes an announcement for every account. */
  router.on('POST /_sandbox/announcements', request => {
    // `is_popup` is what the popup route in `notices.ts` looks for.
    announce(site, {
      type: 'update',
      is_popup: true,
      title: '一条新公告',
      content: '每台设备只会弹出一次。',
    });
    return done(request);
  });

  router.on('POST /_sandbox/rebates', request => {
    // Each user gets both the rebate and the message about it, whoever pressed the button.
    for (const { id } of site.users) {
      addRebate(site, id);
      notify(site, {
        userId: id,
        type: 'rebate',
        title: '有人用了你分享的模板',
        body: '一笔返佣正在等你领取。',
      });
    }
    return done(request);
  });

  /** Time that runs out: "sessions", "tokens" or "codes"; "auctions", "decisions", "payments" or "freeze" of the plaza. */
  router.on('POST /_sandbox/expire', request => {
    const what = request.query.get('what');
    if (what === 'sessions') site.sessions = {};
    if (what === 'tokens') site.systemTokens = {};
    // Codes stay in the list with an expiry in the distant past, whereas sessions and tokens are
    // dropped altogether.
    if (what === 'codes') for (const code of site.smsCodes) code.expiresAt = 0;
    // Called for each value of `what`, also the three handled above. Without `seconds` it receives
    // 0.
    expireInMarket(context, what, Number(request.query.get('seconds')));
    return done(request);
  });

  /** Offers a release of some kind; without a kind, takes it back. */
  router.on('POST /_sandbox/release', request => {
    const kind = request.query.get('kind') as OfferedRelease['kind'];
    // Raises the last number and drops a suffix, so the offer is newer than the running app: both
    // `1.4.9` and `1.4.9-beta.2` become `1.4.10`.
    const version = getAppVersion().replace(/(\d+)(-.*)?$/, (_, patch) => String(Number(patch) + 1));
    // The cast above checks nothing; this lookup does. A missing or unknown kind ends as
    // `undefined`, which withdraws the release.
    site.release = Object.hasOwn(releaseKinds, kind) ? { version, kind } : undefined;
    return done(request);
  });

  router.on('POST /_sandbox/reset', request => {
    // Copied into the existing object, since the route modules hold on to it. `Object.assign`
    // leaves keys alone that its sources lack, so `release` is named to be cleared in any case.
    Object.assign(site, createSiteState(), { release: undefined });
    cloud.clear();
    objects.clear();
    market.clear();
    // Has to follow the clearing, which would otherwise remove the new entries too.
    fillPlaza(context, request.origin, 48);
    return done(request);
  });

  router.on('GET /_sandbox/site', () => json(site));
}
