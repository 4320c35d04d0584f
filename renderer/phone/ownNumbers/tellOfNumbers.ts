import i18next from 'i18next';
import { isAllowListedAccount } from '../../core/allowList';
import { latestOnly } from '../../core/answers';
import { asRecord, safeJsonParse } from '../../core/net';
import { showNotification } from '../../core/notices';
import { phoneNumberInText } from '../../core/phoneNumbers';
import { currentAccountId } from '../../core/session';
import { addListeners, messagingSocketService } from '../../core/sockets';
import { keepChoice, readChoice, watchAccount } from '../../store';
import { PhoneNumbersApi } from '../api';

/** What the person waits for, or has to do something about. */
const NEWS = ['active', 'declined', 'awaiting_documents', 'suspended', 'failed'] as const;

const SEEN_STATES = 'seen states of numbers';

/**
 * Tells how the account's own numbers stand now, also when that came about while Tavio was closed. What it
 * finds at the very first time is no news. Needs the account's open database; answers how to end it.
 */
export function tellOfNumbers(): () => void {
  if (!isAllowListedAccount(currentAccountId())) return () => {};
  const isSameAccount = watchAccount();
  const looks = latestOnly();

  const look = async () => {
    const found = await looks.run(async () => {
      const answer = await PhoneNumbersApi.listNumbers();
      return { answer, kept: await readChoice(SEEN_STATES) };
    });
    if (!found.current || !found.value.answer.ok || !isSameAccount()) return;
    const { answer, kept } = found.value;
    const states = JSON.stringify(
      Object.fromEntries(answer.data.map((one) => [one.id, one.status])),
    );
    if (states === kept) return;
    void keepChoice(SEEN_STATES, states);
    if (kept === undefined) return;
    const seen = asRecord(safeJsonParse(kept));
    for (const { id, number, status } of answer.data) {
      const news = NEWS.find((one) => one === status);
      if (!news || seen[id] === status) continue;
      void showNotification({
        title: number ? phoneNumberInText(number) : i18next.t('phoneNumbers.list.notAssigned'),
        body: i18next.t(`phoneNumbers.status.${news}`),
      });
    }
  };

  // Nobody repeats what was told during a sleep or a break.
  const stopListening = addListeners(messagingSocketService, { connect: look });
  const unwatch = PhoneNumbersApi.watchNumberNotices(look);
  if (messagingSocketService.isConnected()) void look();
  return () => {
    stopListening();
    unwatch();
    looks.cancel();
  };
}
