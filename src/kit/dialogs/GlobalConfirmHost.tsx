import { type MouseEvent, useEffect, useState } from 'react';
import { Button } from '../controls/Button';
import { Modal } from '../overlays/Modal';
import { zLayers } from '../zLayers';
import { answerQuestions, type Question } from './confirmDialog';
import type { ConfirmResult } from './events';
import './confirm.css';

interface ShownQuestion extends Question {
  id: number;
}

let lastId = 0;

/** A question below an open dialog could never be answered, and whoever asks may not know what is open by now. */
function overOpenDialogs(): number {
  const scrims = [...document.querySelectorAll<HTMLElement>('.cx-scrim')];
  return Math.max(zLayers.SUB_SCRIM, ...scrims.map(({ style }) => Number(style.zIndex) + 20));
}

/** The page's one dialog for questions, mounted once at the root. Questions asked together wait for their turn. */
export function GlobalConfirmHost() {
  const [waiting, setWaiting] = useState<readonly ShownQuestion[]>([]);
  /** The answered question is still drawn while its dialog leaves. */
  const [answered, setAnswered] = useState<ShownQuestion>();

  useEffect(
    () =>
      answerQuestions(({ options, settle }) => {
        const zIndex = Math.max(options.zIndex ?? 0, overOpenDialogs());
        const question = { options: { ...options, zIndex }, settle, id: ++lastId };
        setWaiting(questions => [...questions, question]);
      }),
    [],
  );

  const question = waiting[0] ?? answered;
  if (!question) return null;

  const answer = (result: ConfirmResult) => {
    if (question === answered) return;
    setAnswered(question);
    setWaiting(questions => questions.filter(other => other !== question));
    question.settle(result);
  };
  // The second click of a double click would answer the next question unread.
  const answerOnce = (result: ConfirmResult) => (event: MouseEvent) => event.detail < 2 && answer(result);

  const { title, message, confirmLabel, cancelLabel, altLabel, danger, zIndex } = question.options;
  const isDangerous = danger !== false;
  return (
    <Modal
      key={question.id}
      sub
      scrimClosable
      open={waiting.length > 0}
      onClose={() => answer('cancel')}
      title={title || '确认'}
      width={altLabel ? 460 : 380}
      zIndex={zIndex}
      initialFocus={isDangerous || altLabel ? '.cx-btn-ghost' : '.cx-btn-primary'}
      footer={
        <>
          <Button variant="ghost" onClick={answerOnce('cancel')}>
            {cancelLabel || '取消'}
          </Button>
          {altLabel && (
            <Button variant="secondary" onClick={answerOnce('alt')}>
              {altLabel}
            </Button>
          )}
          <Button variant={isDangerous ? 'danger' : 'primary'} onClick={answerOnce('confirm')}>
            {confirmLabel || '确定'}
          </Button>
        </>
      }
    >
      <p className="gconfirm-text">{message}</p>
    </Modal>
  );
}
