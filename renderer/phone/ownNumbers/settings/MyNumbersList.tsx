/*
 * Lists the numbers an account holds, each with its title, its progress and a way to its settings.
 * The hook at the bottom reads the list on mounting and again after a number notice, a change in
 * the orders or a new connection. The component picks one view from the list, the error and
 * whether an order is pending: an error, a spinner, an invitation to get a first number, or the
 * list itself.
 */
import { ChevronRight, Plus } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { latestOnly } from '../../../core/answers';
import { addListeners, messagingSocketService } from '../../../core/sockets';
import { Button, Card, Spinner } from '../../../core/ui';
import {
  type PhoneErrorCode,
  PhoneErrorText,
  type PhoneNumber,
  usePhoneNumbersApi,
} from '../../api';
import { orderKeys, useIsOrderPending } from '../getNumber';
import { normalizeNumberStatus } from '../numberStatus';
import { OwnNumbersView } from '../OwnNumbersView';
import { seenNumbers } from '../seenNumbers';
import { NoNumbersYet } from './NoNumbersYet';
import { NumberProgress } from './NumberProgress';
import { NumberTitle } from './NumberTitle';
import './settings.css';

interface MyNumbersListProps {
  onGetNumber: () => void;
  /** Opens the number's settings. */
  onOpen: (numberId: number) => void;
  onCorrect: (numberId: number) => void;
}

export function MyNumbersList({ onGetNumber, onOpen, onCorrect }: MyNumbersListProps) {
  const { t } = useTranslation();
  const isOrderPending = useIsOrderPending();
  const { numbers, error, read } = useMyNumbers();
  // A failed read takes over the screen only while no list has arrived. After that, the last list
  // stays as it was and the error isn't shown.
  if (error && !numbers) {
    return (
      <OwnNumbersView>
        {error === 'not_found' ? (
          <p role="alert">{t('phoneNumbers.list.notAvailable')}</p>
        ) : (
          <>
            <PhoneErrorText code={error} />
            <Button variant="outline" className="own-numbers-retry" onClick={read}>
              {t('phoneNumbers.retry')}
            </Button>
          </>
        )}
      </OwnNumbersView>
    );
  }
  if (!numbers) {
    return (
      <OwnNumbersView>
        <Spinner size={24} className="own-numbers-spinner" />
      </OwnNumbersView>
    );
  }
  // An empty list with an order pending goes on to the view below, which then has no card and no
  // button, only the message about the order.
  if (numbers.length === 0 && !isOrderPending) return <NoNumbersYet onGetNumber={onGetNumber} />;
  return (
    <OwnNumbersView>
      <div className="my-numbers-head">
        <h2>{t('phoneNumbers.list.yours')}</h2>
        {!isOrderPending && (
          <Button variant="primary" size="sm" onClick={onGetNumber}>
            <Plus size={16} />
            {t('phoneNumbers.list.getAnother')}
          </Button>
        )}
      </div>
      {numbers.length > 0 && (
        <Card>
          {numbers.map((number) => (
            <div key={number.id}>
              <button type="button" className="my-number" onClick={() => onOpen(number.id)}>
                <NumberTitle number={number} />
                <ChevronRight size={16} />
              </button>
              <NumberProgress number={number} isShort onCorrect={() => onCorrect(number.id)} />
            </div>
          ))}
        </Card>
      )}
      {/* Or the person would order, and pay for, a second one. */}
      {isOrderPending && <p role="status">{t('phoneNumbers.get.doneTitle')}</p>}
    </OwnNumbersView>
  );
}

/** The numbers that the account still holds, as they stand now. */
function useMyNumbers() {
  const api = usePhoneNumbersApi();
  // The function itself is passed, so useState calls it once and the same object serves the
  // component for its whole life. With a new object on each render, reads couldn't outdate one
  // another.
  const [reads] = useState(latestOnly);
  const [numbers, setNumbers] = useState<PhoneNumber[] | null>(null);
  const [error, setError] = useState<PhoneErrorCode | null>(null);
  const read = useCallback(async () => {
    setError(null);
    const answer = await reads.run(api.listNumbers);
    // An outdated answer changes neither the list nor the error, so a slow early read can't
    // overwrite a later one.
    if (!answer.current) return;
    if (!answer.value.ok) return setError(answer.value.error);
    // Released numbers are added here too, because they are filtered out only further down, for
    // display.
    for (const { id } of answer.value.data) seenNumbers.add(id);
    setNumbers(answer.value.data);
  }, [api, reads]);
  useEffect(() => {
    void read();
    const unwatch = api.watchNumberNotices(read);
    const unwatchOrders = orderKeys().subscribe(read);
    // Nobody repeats the notices of a sleep or a break.
    const stopListening = addListeners(messagingSocketService, { connect: read });
    return () => {
      unwatch();
      unwatchOrders();
      stopListening();
      reads.cancel();
    };
  }, [api, reads, read]);
  // Stays undefined until the first answer, and the component relies on that: undefined means
  // still loading, an empty array means nothing is held. An account with one released number
  // therefore gets an empty array, and so the invitation.
  const held = numbers?.filter(({ status }) => normalizeNumberStatus(status) !== 'released');
  return { numbers: held, error, read };
}
