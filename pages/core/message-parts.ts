import 'element-plus/es/components/loading/style/css'
import 'element-plus/es/components/message/style/css'
import 'element-plus/es/components/message-box/style/css'

export { ElLoading, ElMessage, ElMessageBox } from 'element-plus'
