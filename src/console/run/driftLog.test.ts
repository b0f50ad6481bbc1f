import { expect, test } from 'vitest';
import { describeReferenceDrift } from './driftLog';

const image = (nodeId: string) => ({ kind: 'image', nodeId }) as const;

test('tells what changed within a minute of a run, and nothing of a new order', () => {
  const before = [image('a'), image('b')];
  const after = [{ kind: 'video', nodeId: 'a' } as const, image('c')];
  expect(describeReferenceDrift(before, after, 30_000)).toBe(
    '运行后 30.0s | image:a image:b → video:a image:c | 同节点翻类[a:image→video] | 新增[image:c] | 移除[image:b]',
  );
  expect(describeReferenceDrift(before, after, 61_000)).toBeUndefined();
  expect(describeReferenceDrift(before, before.toReversed(), 0)).toBeUndefined();
});
