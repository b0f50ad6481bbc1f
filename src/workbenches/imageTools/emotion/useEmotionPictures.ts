import { useEffect, useRef } from 'react';
import { drawEmotionPictures, type EmotionWish } from './submitEmotion';

/** Expressions that a drag only passes over aren't worth drawing. */
const restMs = 250;

/** Answers the pictures for the wish. They are drawn ahead, so that an order stands as soon as it is given. */
export function useEmotionPictures(wish: EmotionWish): () => ReturnType<typeof drawEmotionPictures> {
  const drawn = useRef<{ key: string; pictures: ReturnType<typeof drawEmotionPictures> }>(undefined);
  const key = JSON.stringify(wish);
  function draw() {
    if (drawn.current?.key !== key) drawn.current = { key, pictures: drawEmotionPictures(wish) };
    return drawn.current.pictures;
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key is the wish.
  useEffect(() => {
    const timer = setTimeout(draw, restMs);
    return () => clearTimeout(timer);
  }, [key]);
  return draw;
}
