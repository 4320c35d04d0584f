/*
 * Turns a status into a badge with a colour and a short translated name.
 */
import { useTranslation } from 'react-i18next';
import { Badge, type BadgeLook } from '../../../core/ui';
import type { NumberStatus } from '../numberStatus';

/**
 * The Record type makes the compiler demand a look for each status, so adding a status to
 * NumberStatus fails to compile until it gets one here.
 */
const LOOKS: Record<NumberStatus, BadgeLook['variant']> = {
  active: 'success',
  ordering: 'info',
  documents_review: 'info',
  awaiting_documents: 'warning',
  suspended: 'warning',
  declined: 'danger',
  failed: 'danger',
  released: 'default',
};

export function NumberStatusBadge({ status }: { status: NumberStatus }) {
  const { t } = useTranslation();
  return <Badge variant={LOOKS[status]}>{t(`phoneNumbers.statusShort.${status}`)}</Badge>;
}
