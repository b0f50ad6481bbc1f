import { expect, test } from 'vitest';
import { cutSpeechText, dashScopeLength } from './speechText';

test('a long text is cut behind its sentences, and nothing of it is lost', () => {
  const sentence = '海边的猫在等一封信。';
  const text = sentence.repeat(12);
  const pieces = cutSpeechText(text, 50);
  expect(pieces.join('')).toBe(text);
  expect(pieces).toHaveLength(6);
  for (const piece of pieces) expect(piece.endsWith('。')).toBe(true);
  const unbroken = '𠮷'.repeat(30);
  expect(cutSpeechText(unbroken, 20).join('')).toBe(unbroken);
  expect(cutSpeechText(unbroken, 20).every(piece => dashScopeLength(piece) <= 20)).toBe(true);
});
