import { useState } from 'react';
import type { PriceRecommendation } from '../table/priceTable';
import styles from './price.module.css';

export const hasRecommendation = (
  recommend: PriceRecommendation | undefined,
): recommend is PriceRecommendation => !!recommend?.enabled && !!(recommend.title || recommend.content);

/** The account site's advice for choosing a model. */
export function Recommendation({
  recommend,
  folded = false,
}: {
  recommend?: PriceRecommendation;
  folded?: boolean;
}) {
  const [isFolded, setFolded] = useState(folded);
  if (!hasRecommendation(recommend)) return null;
  const { title, content } = recommend;
  return (
    <section>
      {title && <h4 className={styles.adviceTitle}>{title}</h4>}
      {content && !isFolded && <p className={styles.advice}>{content}</p>}
      {content && isFolded && (
        <button type="button" className={styles.more} onClick={() => setFolded(false)}>
          点击查看完整推荐 ›
        </button>
      )}
    </section>
  );
}
