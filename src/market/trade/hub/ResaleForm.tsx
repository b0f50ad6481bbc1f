/*
 * Checks a typed resale price against a cap while the user types, and sends it in fen when it
 * passes. The cap comes from the price paid and a ratio, and the same check drives the error, the
 * cap line and the button. Both outcomes of the request are reported to the parent through onDone
 * and onFailed.
 */
import { useRef, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { isComposingKey } from '@/kit/keys';
import { Banner } from '@/kit/status/Banner';
import { parseYuan, tidyPrice } from '../../formats';
import { setResalePrice } from '../../requests/own';
import { checkResalePriceCap } from '../../rules/resalePrice';
import styles from './hub.module.css';

interface ResaleFormProps {
  templateId: string;
  /** What the owner paid, in fen. */
  acquiredPrice: number;
  capRatio?: number;
  /** The holding is being read. */
  isLoading: boolean;
  onDone(): void;
  /** The price may have arrived all the same: the holding tells. */
  onFailed(): void;
}

const usualRatio = 1.1;

/** Offers a work that was bought out at a fixed price. */
export function ResaleForm(props: ResaleFormProps) {
  const { templateId, acquiredPrice, capRatio, isLoading, onDone, onFailed } = props;
  const [typed, setTyped] = useState('');
  const [isSending, setSending] = useState(false);
  const [failure, setFailure] = useState<string>();
  const sending = useRef(false);

  // A ratio that is missing, not finite or below 1 counts as unknown: 0.9 is passed over for
  // usualRatio, while exactly 1 is used.
  const isRatioKnown = capRatio !== undefined && Number.isFinite(capRatio) && capRatio >= 1;
  const fen = parseYuan(typed);
  // The check works in yuan, so 12000 fen paid goes in as 120; text that gives no price goes in as
  // NaN.
  const { ok, cap, message } = checkResalePriceCap(
    (fen ?? Number.NaN) / 100,
    acquiredPrice / 100,
    isRatioKnown ? capRatio : usualRatio,
  );
  const hasCap = Number.isFinite(cap);
  // An empty field shows no error as long as there is a cap; without one the message shows at
  // once.
  const inlineError = hasCap && !typed ? null : message;

  async function submit() {
    // Enter reaches this without the button, so the button's conditions are checked again here,
    // and a price of 0 stops too.
    if (sending.current || isLoading || !fen || !ok) return;
    // The ref changes at once, whereas isSending is seen at the next render, so a second quick
    // Enter is stopped by the ref.
    sending.current = true;
    setSending(true);
    try {
      await setResalePrice(templateId, fen);
      toast.success('定价已提交，复审通过后自动上架');
      onDone();
    } catch (error) {
      setFailure(errorMessage(error, '提交失败，请稍后重试'));
      onFailed();
    }
    sending.current = false;
    setSending(false);
  }

  return (
    <div className={styles.resale}>
      <h4>定价转卖</h4>
      {!isRatioKnown && <p className="cx-note">未取到本作品的加价率，暂按默认 10% 计算上限。</p>}
      <p className="cx-note">{hasCap ? `定价上限 ¥${cap.toFixed(2)}` : '定价上限暂不可用'}</p>
      <div className={styles.priceLine}>
        <Field label="转卖价（元）">
          <TextField
            autoFocus
            inputMode="decimal"
            prefix="¥"
            placeholder="0.00"
            value={typed}
            error={inlineError ?? undefined}
            onChange={text => {
              setTyped(tidyPrice(text));
              setFailure(undefined);
            }}
            onKeyDown={event => {
              if (event.key === 'Enter' && !isComposingKey(event)) void submit();
            }}
          />
        </Field>
      </div>
      <p className="cx-note">没有价格下限，可以低于买断价出售。最终以平台校验为准。</p>
      {failure && <Banner variant="err">{failure}</Banner>}
      <div>
        <Button disabled={!ok || isSending || isLoading} loading={isSending} onClick={submit}>
          {isSending ? '提交中…' : '提交复审'}
        </Button>
      </div>
    </div>
  );
}
