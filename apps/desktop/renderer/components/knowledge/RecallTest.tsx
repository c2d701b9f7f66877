/*
 * Lets the user try a search and see the passages found, with score, coverage and source. The
 * question, the limit to this base and the result live in the search object handed in, and nothing
 * is kept here. Submitting the form runs the search; its result then takes the place of the hint.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { Search } from 'lucide-react'
import { EntityListBadge } from '@/components/entity-list/EntityListBadge'
import type { KbBase, KbSearchResult } from '@/lib/warehouse/kb-tools'
import { Passage } from './Passage'
import type { RecallSearch } from './use-recall-search'

/** Shows which passages a question finds, and how they score. */
export function RecallTest({ base, search }: { base: KbBase; search: RecallSearch }) {
  // Before the first result there is a hint. A result without hits is a different case, for which
  // Hits has its own text.
  return (
    <div className="flex flex-col gap-3">
      <form
        className="flex gap-2"
        onSubmit={(event) => {
          // The browser would otherwise send the form itself and load the page anew.
          event.preventDefault()
          // Enter in the field comes here as well. While a search runs the submit button is
          // disabled, and by the rules of HTML forms Enter then does nothing either, so no second
          // search starts from this form.
          void search.run()
        }}
      >
        <Input
          value={search.query}
          placeholder="输入问题或关键词，验证资料能否被检索到"
          aria-label="检索"
          onChange={(event) => search.setQuery(event.target.value)}
        />
        <Button type="submit" disabled={search.isSearching}>
          {search.isSearching ? <Spinner /> : <Search />}
          检索
        </Button>
      </form>
      <label className="flex items-start gap-2 text-xs text-muted-foreground">
        <input
          type="checkbox"
          className="mt-0.5"
          checked={search.isLimited}
          onChange={(event) => search.setLimited(event.target.checked)}
        />
        {`仅在「${base.name}」内检索；不勾选时本面板按全库检索。Dadud 会话的实际范围还受数据源绑定限制：绑定到其他数据源的库不会出现`}
      </label>
      {search.result ? (
        <Hits {...search.result} />
      ) : (
        <p className="py-10 text-center text-sm text-muted-foreground">
          检索结果会显示命中分段、相关度分数与来源，用于判断资料是否可被 Dadud 召回。
        </p>
      )}
    </div>
  )
}

/**
 * Draws one result in the order in which the hits came; it neither sorts nor filters them. The
 * heading joins base, title and heading path, as in "Terms / Users / Active user", because a
 * search that isn't limited can mix passages of several bases.
 */
function Hits({ mode, hits }: KbSearchResult) {
  // The mode is named here too, so that a miss can be told apart by the way in which it was
  // searched.
  if (hits.length === 0) {
    return (
      <p className="py-10 text-center text-sm text-muted-foreground">
        {`无命中（mode=${mode}）。说明库里没有能对上这个提问的资料——Dadud 此时会明说知识边界，不会凭记忆作答。`}
      </p>
    )
  }
  // Score and coverage are printed as they came, without rounding.
  return (
    <>
      <p className="text-xs text-muted-foreground">
        {`命中 ${hits.length} 条 · 检索方式 ${mode} · score 为 BM25（列权重：内容 10 / 标签 2 / 标题 12），coverage 为查询词被该分段覆盖的比例；coverage 低于 0.15 视为无命中`}
      </p>
      <ul className="flex flex-col gap-2">
        {hits.map((hit) => (
          <li key={hit.chunk_id} className="rounded-lg border border-border px-3 py-2 text-xs">
            <div className="flex flex-wrap items-center gap-1.5">
              <EntityListBadge colorClass="bg-accent/10 text-accent-text">score {hit.score}</EntityListBadge>
              <EntityListBadge>覆盖 {hit.coverage}</EntityListBadge>
              <h2 className="min-w-0 font-medium wrap-anywhere">
                {[hit.base_name, hit.title, hit.heading_path || '(无标题)'].join(' / ')}
              </h2>
              {hit.verified_at && <span className="text-muted-foreground">核对 {hit.verified_at}</span>}
            </div>
            <Passage text={hit.snippet} />
            {hit.source && <p className="mt-1.5 wrap-anywhere text-muted-foreground">来源：{hit.source}</p>}
          </li>
        ))}
      </ul>
    </>
  )
}
