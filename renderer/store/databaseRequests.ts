import type { BridgeResult, SqlValue, StatementResult } from '../../bridge';
import { desktopApi } from '../core/desktop';
import { logger } from '../core/log';

type Succeeded<Answer> = Extract<Answer, { success: true }>;

/**
 * How a page asks its account's database. Each request names its failure, for the log and for an
 * answer that gives no reason. All of them reject when there is no database to ask.
 */
export function createDatabaseRequests(tag: string) {
  /** Rejects after an unsuccessful answer. */
  async function ask<Answer extends BridgeResult>(
    failure: string,
    request: () => Promise<Answer>,
  ): Promise<Succeeded<Answer>> {
    try {
      const answer = await request();
      if (!answer.success) throw new Error(answer.error || failure);
      return answer as Succeeded<Answer>;
    } catch (error) {
      logger.messaging.error(`❌ [${tag}] ${failure}:`, error);
      throw error;
    }
  }

  /** For what may be left undone: an unsuccessful answer is only a warning. */
  async function attempt<Answer extends BridgeResult>(
    failure: string,
    request: () => Promise<Answer>,
  ): Promise<Answer> {
    try {
      const answer = await request();
      if (!answer.success) logger.messaging.warn(`⚠️ [${tag}] ${failure}:`, answer.error);
      return answer;
    } catch (error) {
      logger.messaging.error(`❌ [${tag}] ${failure}:`, error);
      throw error;
    }
  }

  async function select<Row>(
    failure: string,
    sql: string,
    values: SqlValue[],
    db = desktopApi.db,
  ): Promise<Row[]> {
    const { data } = await ask(failure, () => db.all(sql, values));
    return data as Row[];
  }

  async function run(
    failure: string,
    sql: string,
    values: SqlValue[],
    db = desktopApi.db,
  ): Promise<StatementResult> {
    const { data } = await ask(failure, () => db.run(sql, values));
    return data as StatementResult;
  }

  return { ask, attempt, select, run };
}
