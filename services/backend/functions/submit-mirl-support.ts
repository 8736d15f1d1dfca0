/*
 * Stores a support report under the account and the client's own report id, so a repeat finds the
 * first one and gets the same thread_id. readReport checks the body before the database is touched
 * and lays the values out in the order of the statement's parameters.
 */
import { isObject, Refusal, readObject } from '../call.ts';
import { askerOf, needMethod } from '../questions.ts';
import type { ServerFunction } from '../server-function.ts';

const CATEGORIES = ['feedback', 'bug_report', 'support', 'chart_issue'];
const ROW_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
const LONGEST = { subject: 200, message: 5_000, source: 20 } as const;

/** Keeps a report to the maker, once however often it comes. */
export const handle: ServerFunction = async (call, { accounts, database, log }) => {
  needMethod(call, 'POST');
  const account = await askerOf(call, accounts);
  const report = readReport(readObject(call.body) ?? {});
  const { thread_id, is_new } = await database.own(async (sql) => {
    // A repeat conflicts, so "added" is empty and the second select finds the kept row. For a new
    // report that select finds nothing, as the whole statement reads the table as it was before
    // the insert; thus is_new tells the two cases apart.
    const stored = await sql.query<{ thread_id: string; is_new: boolean }>(
      `with added as (
         insert into public.support_report
           (user_id, client_report_id, category, subject, message, source, chart_context)
         values ($1, $2, $3, $4, $5, $6, $7)
         on conflict (user_id, client_report_id) do nothing returning thread_id
       )
       select thread_id, true as is_new from added
       union all
       select thread_id, false from public.support_report
         where user_id = $1 and client_report_id = $2
       limit 1`,
      [account.id, ...report],
    );
    return stored.rows[0]!;
  });
  if (is_new) log(`support: report ${thread_id} has arrived`);
  return { status: is_new ? 201 : 200, body: { thread_id, slack_delivered: false } };
};

function readReport(body: Record<string, unknown>) {
  const { client_report_id: id, category, context_included: included } = body;
  if (typeof id !== 'string' || !ROW_ID.test(id)) throw refusal('client_report_id');
  if (typeof category !== 'string' || !CATEGORIES.includes(category)) throw refusal('category');
  // The chart context is kept only on an explicit true; otherwise null is stored.
  const context = included === true && isObject(body.chart_context) ? body.chart_context : null;
  return [
    id,
    category,
    readText(body, 'subject'),
    readText(body, 'message'),
    readText(body, 'source'),
    context,
  ] as const;
}

function readText(body: Record<string, unknown>, name: keyof typeof LONGEST): string {
  const text = body[name];
  // Blank text is refused, but what passes is kept untrimmed.
  if (typeof text !== 'string' || text.trim() === '' || text.length > LONGEST[name]) {
    throw refusal(name);
  }
  return text;
}

const refusal = (name: string) => new Refusal(400, { message: `"${name}" can't be read.` });
