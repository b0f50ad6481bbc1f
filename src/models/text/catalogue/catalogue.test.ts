/*
 * Feeds small delivered catalogues through the parser and compares what is left of them, mostly by
 * way of one model that each case alters. The cases cover where a model is offered, when the
 * built-in catalogue takes over, which parts of an entry survive, and how the way to talk to a
 * model is chosen.
 */
import { expect, it, vi } from 'vitest';
import { defaultTextModelCatalog } from '@/platform/features/textModels';
import { findTextModel, listAgentTextModels, listCanvasTextModels, resolveTextProtocol } from './models';
import { parseTextModelCatalog } from './parseCatalogue';

const model = { id: 'm', name: 'M' };
/**
 * `first` alters the only model, which is also the default for chat. `more` is spread last, so it
 * can add a version or replace the whole list of models.
 */
const parse = (first: object, more: object = {}) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  return parseTextModelCatalog({ defaultChatModelId: 'm', models: [{ ...model, ...first }], ...more });
};
const modelOf = (first: object, more?: object) => parse(first, more).models[0];

// Without a version the catalogue counts as version 1, where `chat` brings `qel` along; version 2
// takes the scopes as they are. `moon` is unknown and is dropped.
it('offers a delivered model where it is meant to be', () => {
  expect(modelOf({ scopes: ['chat', 'moon'] })?.scopes).toEqual(['chat', 'qel']);
  const catalogue = parse({ scopes: ['chat'] }, { version: 2 });
  expect(catalogue.models[0]?.scopes).toEqual(['chat']);
  expect([listCanvasTextModels(catalogue), listAgentTextModels(catalogue)]).toEqual([[], []]);
  expect(findTextModel(parse({}), 'parlo-m')?.name).toBe('M');
});

// In turn: no object, no list, a model without a name, one switched off, one not meant for chat,
// and a default that isn't in the list. `toBe` asks for the built-in object itself, not an equal
// one.
it.each([
  null,
  { models: {} },
  { models: [{ id: 'm' }], defaultChatModelId: 'm' },
  { models: [{ ...model, enabled: false }], defaultChatModelId: 'm' },
  { models: [{ ...model, scopes: ['canvas'] }], defaultChatModelId: 'm' },
  { models: [model], defaultChatModelId: 'other' },
])('falls back to the built-in catalogue when nobody could chat: %j', delivered => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(parseTextModelCatalog(delivered)).toBe(defaultTextModelCatalog);
});

// A part with nothing usable goes altogether: the only limit is negative, so `limits` is missing
// from the result.
it('keeps what is usable of a model, and the first of two with one id', () => {
  const capabilities = {
    supports: { image: true, smell: true, audio: 'yes' },
    limits: { maxFileSize: -1 },
    acceptedFormats: { images: ['.png', 3], videos: [] },
  };
  const second = { ...model, name: 'second' };
  expect(
    parse({ brand: ' ', capabilities }, { models: [{ ...model, capabilities }, second] }).models,
  ).toEqual([
    { ...model, capabilities: { supports: { image: true }, acceptedFormats: { images: ['.png'] } } },
  ]);
});

// The other protocol fields are all unusable, so the protocol stands or falls with its levels. One
// bad level discards the good ones beside it.
it.each([
  [{ off: null }, undefined],
  [{ off: null, low: '' }, undefined],
  [{ low: null }, undefined],
  [{ deep: 'x' }, undefined],
  [['low'], undefined],
  [
    { off: 'none', high: 'max' },
    { off: 'none', high: 'max' },
  ],
])('takes the thinking levels whole or not at all: %j', (reasoningEfforts, expected) => {
  const protocol = { api: 'openai', thinkingFormat: 'x', thinking: 1, reasoningEfforts };
  expect(modelOf({ protocol })?.protocol).toEqual(expected && { reasoningEfforts: expected });
});

// Only `m` is in the catalogue; its unknown `api` is dropped and the default applies. The others
// are judged by name, whatever its case.
it.each([
  ['m', 'openai-chat', false],
  ['parlo-Gemini-9', 'gemini', false],
  ['claude-x', 'anthropic', false],
  ['some-Thinking-model', 'openai-chat', true],
])('knows how to talk to %s', (id, api, thinking) => {
  expect(resolveTextProtocol(parse({ protocol: { api: 'openai' } }), id)).toEqual({
    api,
    thinking,
    noExtraBody: false,
  });
});
