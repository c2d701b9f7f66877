/*
 * Draws the files of a session as nested rows. FileTreeItems cuts one level into chunks and
 * FileTreeItem draws a row; the row of an open folder renders FileTreeItems again with the
 * folder's children, so the drawing recurses as deep as folders are open. Rows keep no state about
 * what is open: they ask the FileTree object, which is handed down unchanged from level to level,
 * and report clicks, double clicks and menu choices to it.
 */
import { attachmentName } from '@lumet/core/attachment-name'
import type { SessionFile } from '@lumet/shared/protocol/session-requests'
import {
  ContextMenu,
  ContextMenuTrigger,
  StyledContextMenuContent,
  StyledContextMenuItem,
} from '@lumet/ui/controls/StyledContextMenu'
import { cn } from '@lumet/ui/lib/cn'
import { ChevronRight, Folder, FolderOpen, SquareArrowOutUpRight } from 'lucide-react'
import { AnimatePresence, motion, type Variants } from 'motion/react'
import { useTranslation } from 'react-i18next'
import { ListChunk, toChunks } from '@/components/entity-list/ListChunk'
import { getFileManagerName } from '@/lib/file-manager-name'
import { FileThumbnail } from './FileThumbnail'
import { formatFileSize } from './session-files'

/** What the rows of one tree share. */
export interface FileTree {
  isExpanded: (path: string) => boolean
  /**
   * A double click on a folder calls this twice before openFolder, so two calls must cancel each
   * other out.
   */
  toggle: (path: string) => void
  /**
   * A click made with the keyboard has a detail of 0, below 2, and so opens the file as well.
   */
  openFile: (path: string) => void
  /** In the system's file manager. */
  openFolder: (path: string) => void
  reveal: (path: string) => void
}

/**
 * For the list inside a folder, which must clip its overflow while the height runs between 0 and
 * auto. Rows come in from the first, 25 ms apart, and go from the last, 15 ms apart.
 */
const BRANCH: Variants = {
  closed: {
    height: 0,
    opacity: 0,
    paddingBlock: 0,
    transition: { duration: 0.2, ease: 'easeInOut', staggerChildren: 0.015, staggerDirection: -1 },
  },
  open: {
    height: 'auto',
    opacity: 1,
    paddingTop: 2,
    paddingBottom: 8,
    transition: { duration: 0.2, ease: 'easeInOut', delayChildren: 0.01, staggerChildren: 0.025 },
  },
}
/**
 * A row sets no initial or animate of its own, but takes the state's name from the branch around
 * it. The names must therefore stay the same as in BRANCH, or the rows stop moving with it.
 */
const LEAF: Variants = {
  closed: { opacity: 0, x: -8, transition: { duration: 0.1, ease: 'easeOut' } },
  open: { opacity: 1, x: 0, transition: { duration: 0.15, ease: 'easeOut' } },
}

/** An agent may have written thousands of files into a folder; only the pieces near the view are drawn. */
const CHUNK_SIZE = 50
/**
 * In pixels, and equal to the h-7 of the row's button (7 × 4 = 28). Change both together, or the
 * estimated heights no longer fit.
 */
const ROW_HEIGHT = 28

export function FileTreeItems({ files, tree }: { files: readonly SessionFile[]; tree: FileTree }) {
  // A chunk of 50 rows is estimated at 50 × 28 = 1400 pixels, one of 20 at 560; what open folders
  // add is not counted. The rows are made in a function, so that ListChunk can put off creating
  // them.
  return toChunks(files, CHUNK_SIZE).map((chunk, place) => (
    <ListChunk key={place} estimatedHeight={chunk.length * ROW_HEIGHT} isKept={place === 0}>
      {() => chunk.map((file) => <FileTreeItem key={file.path} file={file} tree={tree} />)}
    </ListChunk>
  ))
}

/**
 * AnimatePresence keeps a closed branch mounted until its exit has played. With initial={false}, a
 * folder that is already open when its row mounts appears without the opening movement.
 */
function FileTreeItem({ file, tree }: { file: SessionFile; tree: FileTree }) {
  const { t } = useTranslation()
  const { name, path, type, size, children = [] } = file
  const isFolder = type === 'directory'
  // A file never counts as expanded, even if its path is still stored from a folder that had the
  // same one.
  const isExpanded = isFolder && tree.isExpanded(path)
  // Stands below the path in the tooltip: a file of 1536 bytes gets "1.5 KB", one of unknown size
  // an empty string.
  const about = isFolder
    ? `${t('sessionFiles.folder')}\n\n${t('sessionFiles.howToOpenFolder')}`
    : formatFileSize(size)
  return (
    <motion.li variants={LEAF}>
      <ContextMenu>
        <ContextMenuTrigger asChild>
          <button
            type="button"
            title={`${path}\n${about}`}
            aria-expanded={isFolder ? isExpanded : undefined}
            // The second click of a double click finds the file open already.
            onClick={({ detail }) => (isFolder ? tree.toggle(path) : detail < 2 && tree.openFile(path))}
            onDoubleClick={() => isFolder && tree.openFolder(path)}
            className="group flex h-7 w-full min-w-0 items-center gap-2 rounded-md px-2 text-left text-xs hover:bg-foreground/5"
          >
            {isFolder ? (
              <FolderIcon isExpanded={isExpanded} />
            ) : (
              <FileThumbnail key={path} {...{ name, path }} />
            )}
            <span className="truncate">{attachmentName(name)}</span>
          </button>
        </ContextMenuTrigger>
        <StyledContextMenuContent>
          {!isFolder && (
            <StyledContextMenuItem onSelect={() => tree.openFile(path)}>
              <SquareArrowOutUpRight />
              {t('chat.openFile')}
            </StyledContextMenuItem>
          )}
          <StyledContextMenuItem onSelect={() => tree.reveal(path)}>
            <FolderOpen />
            {t('chat.showInFileManager', { fileManager: getFileManagerName() })}
          </StyledContextMenuItem>
        </StyledContextMenuContent>
      </ContextMenu>
      <AnimatePresence initial={false}>
        {isExpanded && (
          <motion.ul
            variants={BRANCH}
            initial="closed"
            animate="open"
            exit="closed"
            className="ml-[14px] overflow-hidden border-l pl-1"
          >
            <FileTreeItems files={children} tree={tree} />
          </motion.ul>
        )}
      </AnimatePresence>
    </motion.li>
  )
}

/** A folder, and under the pointer the arrow that says what a click does. */
function FolderIcon({ isExpanded }: { isExpanded: boolean }) {
  // Folder and arrow lie in the same grid cell and swap by opacity. The hover is that of the row's
  // button, which has the group class, so this must be rendered inside it.
  const Icon = isExpanded ? FolderOpen : Folder
  return (
    <span className="relative grid size-3.5 shrink-0 place-items-center text-muted-foreground *:col-start-1 *:row-start-1 *:size-3.5 *:duration-150">
      <Icon className="transition-opacity group-hover:opacity-0" />
      <ChevronRight
        className={cn(
          'opacity-0 transition-[opacity,rotate] group-hover:opacity-100',
          isExpanded && 'rotate-90',
        )}
      />
    </span>
  )
}
