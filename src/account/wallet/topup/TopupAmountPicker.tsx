import { TextField } from '@/kit/controls/TextField';
import { type AmountChoice, describeDiscount, type PriceList } from './amounts';
import styles from './topup.module.css';

interface TopupAmountPickerProps {
  presets: number[];
  minTopup: number;
  prices: PriceList;
  symbol: string;
  choice: AmountChoice;
  disabled: boolean;
  onChoose(choice: AmountChoice): void;
}

export function TopupAmountPicker({
  presets,
  minTopup,
  prices,
  symbol,
  choice,
  disabled,
  onChoose,
}: TopupAmountPickerProps) {
  const typed = typeof choice === 'string' ? choice : '';
  const isTooLittle = typed !== '' && !(Number(typed) >= minTopup);
  return (
    <fieldset className={`cx-column ${styles.picker}`} disabled={disabled}>
      <div className={styles.presets}>
        {presets.map(amount => {
          const discount = describeDiscount(amount, prices);
          return (
            <button
              key={amount}
              type="button"
              className="cx-choice"
              aria-pressed={choice === amount}
              onClick={() => onChoose(amount)}
            >
              <strong>{amount}</strong>
              {discount && <small>省 {symbol + discount.saved}</small>}
              {discount && <mark>{discount.badge}</mark>}
            </button>
          );
        })}
      </div>
      <div>
        <TextField
          value={typed}
          onChange={onChoose}
          inputMode="numeric"
          prefix="自定义金额"
          aria-label="自定义金额"
          placeholder={`不少于 ${minTopup}`}
          error={isTooLittle && `最小充值金额为 ${minTopup}`}
        />
      </div>
      <p className={styles.note}>当前货币：{symbol}</p>
    </fieldset>
  );
}
