import './assessments/mine'
import './talks/mine'
