import { useTranslation } from 'react-i18next';
import { Picture } from '../../core/ui';
import { type QuoteSummary, quoteLine } from './quotes';
import { useQuoteThumbnail } from './useQuoteThumbnail';
import './ReplyQuote.css';

/** What an answered message says, in one line. */
export function ReplyQuote({ cita }: { cita: QuoteSummary & { hay: true } }) {
  const { t } = useTranslation();
  const thumbnail = useQuoteThumbnail(cita.foto, { saltar: !cita.foto });
  return (
    <span className="reply-quote">
      {thumbnail && <Picture src={thumbnail} alt="" />}
      <span dir="auto">{quoteLine(cita, t)}</span>
    </span>
  );
}
