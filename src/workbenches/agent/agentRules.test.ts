/*
 * Checks the agent workbench's rules as plain functions, without rendering anything: which body
 * the workspace shows, how failures, progress and plugin results are worded, what the agent is
 * started with, which theme tokens are derived, and which links lead to the local machine. Rules
 * with many cases are written as tables, one row per case.
 */
import { expect, test } from 'vitest';
import { defaultTextModelCatalog } from '@/platform/features/textModels';
import { installPercent, installStageText } from './install/progressText';
import { leadsToThisMachine } from './page/requests';
import { deriveQelThemeTokens } from './page/theme';
import { describePluginOpResult } from './plugins/pluginResult';
import { buildQelStartParams } from './runtime/startParams';
import { classifyStartFailure, cleanHostErrorMessage, selectWorkspaceBody } from './runtime/viewState';

const progress = { stage: 'downloading', receivedBytes: 50, totalBytes: 100 } as const;

// The first two rows share the same progress: with a runtime that is ready the agent stays in
// view, without one the download takes its place.
test.each([
  [
    'an update goes on behind the agent',
    { runtimeInstalled: true, phase: 'ready', installing: progress },
    'webview',
  ],
  ['an installation', { installing: progress }, 'downloading'],
  ['a failure without a runtime', { phase: 'failed' }, 'not-installed'],
  ['incompatible plugins', { runtimeInstalled: true, phase: 'failed', incompatible: true }, 'incompatible'],
  ['a start that was asked for', { runtimeInstalled: true, isStarting: true }, 'starting'],
  ['a stop', { runtimeInstalled: true }, 'idle'],
] as const)('the workspace shows %s', (_, given, body) => {
  // A stopped agent without a runtime. Each row names only what differs from it, and is spread
  // last so that it wins.
  const nothing = {
    runtimeInstalled: false,
    phase: 'stopped',
    installing: null,
    incompatible: false,
  } as const;
  expect(selectWorkspaceBody({ ...nothing, isStarting: false, ...given })).toBe(body);
});

test.each([
  [null, 'TavrelAgent 启动失败'],
  ['启动超时（45000ms 未出现就绪行）', 'TavrelAgent 启动超时了'],
  ['配置自检失败：x', 'TavrelAgent 的配置自检没过'],
  ['运行时自检失败', 'TavrelAgent 的启动自检没过'],
])('the failure %s has a headline', (text, headline) => {
  // Without a text the expected object has a headline only; otherwise the raw text is kept as the
  // detail.
  expect(classifyStartFailure(text)).toEqual({ headline, ...(text && { detail: text }) });
});

test('a refusal is shown without its wrapping', () => {
  expect(cleanHostErrorMessage(new Error('Error: Error: 缺少 API Key'))).toBe('缺少 API Key');
  expect(cleanHostErrorMessage(undefined)).toBe('启动TavrelAgent 失败（未知原因）');
});

test('the agent gets the models that are meant for it, and none of an unusable catalogue', () => {
  const build = (rawTextModelsCfg: unknown) =>
    buildQelStartParams({
      rawTextModelsCfg,
      apiKey: 'k',
      apiEndpoint: 'https://gateway.test//',
      shellEnabled: false,
      locale: 'zh',
    });
  // Only `work` has the `qel` scope. The catalogue's default, `talk`, is therefore left out, and
  // the default falls to `work`.
  const models = [
    { id: 'talk', name: 'Talk', scopes: ['chat'] },
    { id: 'work', name: 'Work', scopes: ['qel'], protocol: { api: 'anthropic' } },
  ];
  // The endpoint's trailing slashes are dropped before `/v1` is added.
  expect(build({ version: 2, defaultChatModelId: 'talk', models })).toMatchObject({
    gatewayBaseUrl: 'https://gateway.test/v1',
    models: [{ id: 'work', api: 'anthropic', name: 'Work' }],
    defaultModelId: 'work',
  });
  // A catalogue whose models aren't a list gives no models and an empty default instead of
  // throwing.
  expect(build({ models: 'x' })).toMatchObject({ models: [], defaultModelId: '' });
  expect(build(defaultTextModelCatalog).models.length).toBeGreaterThan(0);
});

test('theme tokens follow only from colours that there are', () => {
  // `#f00` becomes 255, 0, 0 and the triplet is used as it stands. The named colour `green` gives
  // no token, and `toEqual` would fail on an additional one.
  expect(deriveQelThemeTokens({ '--ok': 'green', '--err': '#f00', '--border-rgb-triplet': '1 2 3' })).toEqual(
    {
      '--tq-err-a08': 'rgba(255, 0, 0, 0.08)',
      '--tq-border-a06': 'rgb(1 2 3 / 0.06)',
      '--tq-border-a08': 'rgb(1 2 3 / 0.08)',
      '--tq-border-a22': 'rgb(1 2 3 / 0.22)',
    },
  );
});

test('progress and results in words', () => {
  expect(installStageText(progress)).toBe('正在下载运行时 50%');
  // A total of 0 means that the size isn't known, so there is no percentage to show.
  expect(installPercent({ receivedBytes: 1, totalBytes: 0 })).toBeNull();
  // What the user cancelled is worded as cancelled, although the operation itself reports a
  // failure.
  expect(describePluginOpResult({ kind: 'failed', detail: 'x' }, { cancelledByUser: true })).toMatchObject({
    message: '已取消',
  });
  expect(describePluginOpResult({ kind: 'not-a-plugin', name: 'left-pad' })).toMatchObject({
    message: expect.stringMatching(/^left-pad 装上了/),
    action: 'remove',
  });
});

test.each([
  ['http://localhost.:80/', true],
  ['http://tavrel.localhost', true],
  ['http://[::ffff:127.0.0.1]', true],
  ['http://2130706433', true],
  ['http://0', true],
  ['https://localhost.example', false],
  ['https://[2606:4700::1]', false],
])('%s leads to this machine: %s', (link, isHere) => {
  expect(leadsToThisMachine(link)).toBe(isHere);
});
