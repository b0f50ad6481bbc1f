import { formatTierPrice, type PriceDisplay } from '../table/priceDisplay';
import type { PriceRecommendation } from '../table/priceTable';
import { PriceHover } from './PriceHover';
import styles from './price.module.css';
import { hasRecommendation, Recommendation } from './Recommendation';

export interface PricePillProps {
  display: PriceDisplay;
  recommend?: PriceRecommendation;
  zIndex?: number;
}

/** The approximate price of the price table, with its tiers. */
export function PricePill({ display: { text, entry, matchedTierIndex }, recommend, zIndex }: PricePillProps) {
  const price = `≈${text}`;
  const hasTiers = entry.tiers.length > 0;
  if (!hasTiers && !hasRecommendation(recommend)) {
    return (
      <span className={styles.price} title={text}>
        {price}
      </span>
    );
  }
  const rows = hasTiers
    ? entry.tiers.map(tier => ({ label: tier.label, price: formatTierPrice(entry, tier) }))
    : [{ label: '当前价格', price }];
  return (
    <PriceHover text={price} title={`${text} · 悬停查看明细，点击固定`} zIndex={zIndex}>
      <Recommendation recommend={recommend} folded />
      <section>
        <h4 className={styles.heading}>{hasTiers ? '多档明细' : '价格'}</h4>
        {rows.map((row, index) => (
          <div key={row.label + row.price} className={styles.row} data-current={index === matchedTierIndex}>
            <span>{row.label}</span>
            {index === matchedTierIndex && <span className={styles.mark}>当前</span>}
            <span className={styles.rowPrice}>{row.price}</span>
          </div>
        ))}
      </section>
    </PriceHover>
  );
}
