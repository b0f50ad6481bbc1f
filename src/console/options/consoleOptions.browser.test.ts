/*
 * Runs the console's options in a browser against real local storage: reading stored choices,
 * reset and undo, choices whose option is gone, slash functions and the loading of favourites.
 * Tests that need earlier choices store them before open, because the start restores them. The
 * stores are shared by all tests, so each open leaves its stop functions in stops for afterEach to
 * run.
 */
import { fakePlaza } from '@tests/builders/plaza';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { sendWindowEvent } from '@/common/windowEvents';
import { composeStylePrompt } from '@/generation/prompt/stylePrompt';
import { customOptionsManager } from '@/storage/services';
import { availableModelIds } from '../model/availableModels';
import { handleModeSelect, selectModel, updateConfig } from '../model/modelState';
import { connectConsoleNeighbours } from '../neighbours';
import { settleReferences } from '../references/settle';
import { currentWish } from '../run/currentWish';
import { startConsole } from '../start';
import { useConsole } from '../store';
import { changeChoices, consoleChoices, currentOptionsRefusal, setQuickFunction } from './consoleOptions';
import { buildDockPresetsSnapshot, sanitizeDockPresetRows } from './dock/dockPresets';

import { reloadPlazaFavorites, usePlazaFavorites } from './favorites/plazaFavorites';
import type { PlazaClient } from './plaza';
import { choicesOf, noChoices } from './records';
import { resetConsole } from './reset';
import { bumpCustomOptions, useConsoleOptionSources } from './sources/optionSources';
import { readStoredChoices, storeChoices } from './storedChoices';

let stops: (() => void)[] = [];

/**
 * Connects the neighbours first and then starts the console; afterEach stops them in the same
 * order. Without an argument the console runs with no plaza.
 */
function open(plaza?: PlazaClient) {
  stops = [connectConsoleNeighbours({ plaza: plaza ?? null }), startConsole()];
}

beforeEach(() => localStorage.clear());

afterEach(() => {
  // splice(0) hands over the functions and empties the list at once, so a test that never calls
  // open does not stop an earlier console again.
  for (const stop of stops.splice(0)) stop();
  // Needed after the undo test, whose fake clock would otherwise stay in place for the polling
  // tests.
  vi.useRealTimers();
});

// Each row gives a storage key, the raw text under it and the fields that should differ from
// noChoices. Broken JSON and null fall back to the defaults, while a damaged object is mended by
// field: the prefix 7 becomes empty and the valid suffix stays.
test.each([
  [settingsKeys.viewMode, '', {}],
  [settingsKeys.viewMode, '{"viewMode":"三视图"}', { viewMode: '三视图' }],
  [settingsKeys.viewMode, '{三', {}],
  [settingsKeys.cameraSettings, 'null', {}],
  [
    settingsKeys.prefixSuffix,
    '{"prefixPrompt":7,"suffixPrompt":"后"}',
    { prefixSuffix: { prefixPrompt: '', suffixPrompt: '后' } },
  ],
])('%s stored as %j', (key, stored, expected) => {
  localStorage.setItem(key, stored);
  expect(readStoredChoices()).toEqual({ ...noChoices, ...expected });
});

test('one undo brings back all that a reset took, also for the next start', () => {
  // The fake clock must be in place before open, so that timers set by the start and by the
  // changes below run when the clock is moved by hand.
  vi.useFakeTimers();
  const choices = { ...noChoices, style: '单色线稿', prefixSuffix: { prefixPrompt: '前', suffixPrompt: '' } };
  storeChoices(choices);
  open();
  // The reset goes back to the first available model, so the test selects the last of the others
  // to give the reset something to change.
  const [first, ...others] = availableModelIds('parlo', 'IMAGE');
  selectModel(others.at(-1) ?? '');
  updateConfig({ seed: 7 });
  useConsole.setState({ activeQuickFunctionId: '三视图', tabLocked: true });
  settleReferences();
  vi.advanceTimersByTime(1000);
  // Taken after the clock has moved on, since the undone state is later compared with this
  // snapshot as a whole and a late change would break the match.
  const before = useConsole.getState();

  resetConsole();
  expect(useConsole.getState()).toMatchObject({
    ...noChoices,
    modelId: first,
    activeQuickFunctionId: null,
    tabLocked: false,
    config: { seed: -1 },
  });
  expect(readStoredChoices()).toEqual(noChoices);

  sendWindowEvent('orvex_control_history_undo');
  // The undo restores the whole snapshot but for tabLocked, which the reset has set to false and
  // which stays so.
  expect(useConsole.getState()).toEqual({ ...before, tabLocked: false });
  expect(readStoredChoices()).toEqual(choices);
});

test('a choice goes with its preset, and a recipe does not bring it back', async () => {
  const own = await customOptionsManager.create({
    category: 'style',
    name: '夜',
    description: '',
    prompt: '夜色',
  });
  storeChoices({ style: own.id, filmFilter: '宝丽来', viewMode: '三视图' });
  open();
  // Awaited so that the preset's prompt is among the merged prompts when the wish is read.
  await bumpCustomOptions();
  useConsole.setState({ activeQuickFunctionId: '三视图' });
  expect(currentWish()).toMatchObject({
    looks: { style: own.id },
    prompts: { STYLE_PROMPTS: { [own.id]: '夜色' } },
  });

  await customOptionsManager.remove(own.id);
  await bumpCustomOptions();
  // Two ways to the same function are closed together: the row with enabled 0 withdraws it from
  // the panel, and the empty slashCommands removes it as a called function. Setting the sources
  // sets off the check that clears viewMode and activeQuickFunctionId.
  const withdrawn = sanitizeDockPresetRows([{ module: 'function', preset_id: '三视图', enabled: 0 }]);
  useConsoleOptionSources.setState({ dockPresets: buildDockPresetsSnapshot(withdrawn), slashCommands: [] });
  // Sets ids without an option straight into the store, as a reused recipe could. The store's
  // subscriber clears them within setState, so the wish can be read on the next line without
  // waiting.
  for (const style of [own.id, 'favourite-of-another-user']) {
    useConsole.setState({ style });
    expect(currentWish().looks?.style).toBe('');
  }

  // The film filter is still on offer and must survive, which shows that the other choices were
  // dropped one by one and not by a full reset.
  const left = { ...noChoices, filmFilter: '宝丽来' };
  expect(useConsole.getState()).toMatchObject({ ...left, activeQuickFunctionId: null });
  expect(readStoredChoices()).toEqual(left);
});

test('of a function of the panel and one that a slash has called, the last one counts', () => {
  open();
  const [called, chosen] = useConsoleOptionSources.getState().slashCommands.map(({ id }) => id);
  // Composes the words from the wish, so the test compares what an order would say and not just
  // which id is set.
  const ordered = () => {
    const { looks, prompts = {} } = currentWish();
    return composeStylePrompt({ ...looks, prompts });
  };
  const wordsOf = (id = '') => useConsoleOptionSources.getState().mergedPrompts.VIEW_MODE_PROMPTS?.[id];
  const shown = () => consoleChoices(useConsole.getState()).viewMode;

  // Three turns: a slash call shows and orders its own function, a later choice in the panel
  // replaces it, and a further call replaces that choice in turn.
  setQuickFunction(called ?? '');
  expect([shown(), ordered()]).toEqual([called, wordsOf(called)]);
  changeChoices({ viewMode: chosen });
  expect([shown(), ordered()]).toEqual([chosen, wordsOf(chosen)]);
  setQuickFunction(called ?? '');
  // The call before this has already put viewMode back to its default, so taking the function off
  // leaves none and does not bring back the panel's earlier choice.
  setQuickFunction(null);
  expect([shown(), ordered()]).toEqual(['none', '']);
});

/**
 * Just the first row ends up as a style with a template id; the one with a blank prompt does not.
 * One row of the four is counted as unknown. The id 12 is a number here, while the stored choice
 * is the string '12'.
 */
const favorites = [
  { id: 12, type_slug: 'style', title: '水彩', prompt: '水彩晕染', template_id: 't-12' },
  { id: 'blank', type_slug: 'style', title: '空', prompt: ' ', template_id: 't-blank' },
  { id: 'word', type_slug: 'library', title: '词', prompt: '词' },
  { id: 'new', type_slug: 'lighting', title: '光', prompt: '光' },
];

test('a chosen favourite holds the run until its words are here, and goes when it is unmarked', async () => {
  storeChoices({ style: '12' });
  const plaza = fakePlaza();
  // The one-time answers are used up in order: the load at the start fails, the reload succeeds,
  // and any later load gets the fake's own answer.
  plaza.listFavorites.mockRejectedValueOnce(new Error('离线')).mockResolvedValueOnce({ items: favorites });
  open(plaza);
  expect(currentOptionsRefusal()).toContain('尚未加载完成');
  await expect.poll(currentOptionsRefusal).toContain('收藏列表加载失败');
  // A text run takes no looks, so the missing favourite does not hold it. Back in IMAGE mode the
  // same choice counts again.
  handleModeSelect('TEXT');
  expect(currentOptionsRefusal()).toBeUndefined();
  handleModeSelect('IMAGE');

  await reloadPlazaFavorites();
  expect(currentOptionsRefusal()).toBeUndefined();
  const { prompts } = currentWish();
  expect(prompts).toMatchObject({ STYLE_PROMPTS: { 12: '水彩晕染' }, STYLE_NAMES: { 12: '水彩' } });
  expect(prompts?.STYLE_TEMPLATE_IDS).toEqual({ 12: 't-12' });
  expect(usePlazaFavorites.getState().unknownCount).toBe(1);

  sendWindowEvent('orvex_plaza_favorites_changed');
  // The event starts another load, which no longer brings favourite 12, and the choice is cleared.
  // The load is asynchronous, so the test polls.
  await expect.poll(() => choicesOf(useConsole.getState())).toEqual(noChoices);
});

test('of two loads the later one holds, even when it is malformed', async () => {
  // The promise's executor runs at once, so answerLate already holds the real function when the
  // test calls it.
  let answerLate = () => {};
  const slow = new Promise(resolve => {
    answerLate = () => resolve(favorites);
  });
  const plaza = fakePlaza();
  open(plaza);
  // Queued after open, so that a load made by the start itself can't use up these two answers.
  plaza.listFavorites.mockReturnValueOnce(slow).mockResolvedValueOnce({ rows: [] });
  // The first load waits on slow while the second ends with a malformed answer. Then the first
  // one's good list arrives and must be ignored.
  const first = reloadPlazaFavorites();
  await reloadPlazaFavorites();
  answerLate();
  // Without this wait the check could run before the late answer has been handled, and would prove
  // nothing.
  await first;
  expect(usePlazaFavorites.getState()).toMatchObject({
    favorites: null,
    error: '收藏列表格式异常',
    isLoading: false,
  });
});
